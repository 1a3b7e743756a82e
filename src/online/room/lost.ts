import './lost.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { serverAnswers } from '../../farm/fetched';
import { closeAll } from '../../farm/page';
import { reload } from '../../shell/profile/profile-panel';

const cover = document.createElement('div');
cover.className = 'overlay';
cover.id = 'netLost';

/**
 * Tells why the shared game has ended. With `back` he may wait for the room, which brings him in by
 * itself; else the only way on is the start screen.
 */
export function showLost(
  message: string,
  back?: (tell: (why: string) => void) => Promise<void>,
): void {
  closeAll();
  game.state = 'sleeping'; // the world stands, and no key reaches it
  const draw = (line: string, waits: boolean) =>
    render(
      html`
        <section class="panel" role="alertdialog" aria-modal="true" aria-labelledby="netLostTitle">
          <header><h2 id="netLostTitle">Servidor</h2></header>
          <div class="panel-body">
            <p role="status">${line}</p>
            ${
              back
                ? html`<button id="netLostBack" class="btn big" ?disabled=${waits} @click=${wait}>
                    ${waits ? 'Esperando a fazenda…' : 'Entrar de novo'}
                  </button>`
                : nothing
            }
            <button id="netLostGo" class="btn ${back ? 'plain' : 'big'}" @click=${goHome}>
              Voltar ao início
            </button>
          </div>
        </section>
      `,
      cover,
    );
  let waiting = false;
  /** Not while the server is away: the browser would show a page of its own, and no way back. */
  const goHome = async () => {
    const before = waiting;
    const answers = await serverAnswers();
    if (waiting !== before) return; // he would rather have the farm
    if (answers) reload();
    else draw('O servidor não responde. Espere um pouco e tente de novo.', waiting);
  };
  const wait = () => {
    waiting = true;
    draw(message, true);
    void back?.((why) => draw(why, true));
  };
  draw(message, false);
  $('panels')?.append(cover);
  $(back ? 'netLostBack' : 'netLostGo')?.focus({ preventScroll: true });
}

/** He is back in the room. */
export const hideLost = () => cover.remove();
