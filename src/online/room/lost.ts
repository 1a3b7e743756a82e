import './lost.css';
import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { closeAll } from '../../farm/page';
import { reload } from '../../shell/profile/profile-panel';

/** Tells why the shared game has ended; the only way on is the start screen. */
export function showLost(message: string): void {
  closeAll();
  game.state = 'sleeping'; // the world stands, and no key reaches it
  const cover = document.createElement('div');
  cover.className = 'overlay';
  cover.id = 'netLost';
  render(
    html`
      <section class="panel" role="alertdialog" aria-modal="true" aria-labelledby="netLostTitle">
        <header><h2 id="netLostTitle">Servidor</h2></header>
        <div class="panel-body">
          <p>${message}</p>
          <button id="netLostGo" class="btn big" @click=${() => reload()}>Voltar ao início</button>
        </div>
      </section>
    `,
    cover,
  );
  $('panels')?.append(cover);
  $('netLostGo')?.focus({ preventScroll: true });
}
