import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { closeAll, saveGame } from '../../farm/page';
import { readText } from '../../shell/device';
import { HUD_LINES } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { reload } from '../../shell/profile/profile-panel';
import { shown } from '../../shell/save-file';
import { net } from '../net';
import { ACCT_KEY, signInStands } from './state';

// Another page of this browser has signed in or out: this one stops, and says so.

/** ms until the panel is there again: what was played under it would be kept nowhere. */
const AGAIN = 500;

const page = { ended: false, saved: false };

const panel = makePanel({
  id: 'otherAccount',
  title: 'A conta mudou em outra aba',
  focus: 'oaGo',
  uncalled: true,
  visit: true,
  draw: () => html`
    <p>
      ${page.saved ? 'Sua fazenda está guardada até aqui.' : ''} Esta aba parou de salvar, para não
      misturar as fazendas.
    </p>
    <button id="oaGo" class="btn big" @click=${() => reload()}>Voltar ao início</button>
  `,
});

HUD_LINES.push(() => (page.ended ? 'Esta aba não salva mais: a conta mudou em outra' : ''));
saveGame.wrap((inner) => () => !page.ended && inner());

window.addEventListener('storage', ({ key }) => {
  // a shared farm lies on the server, which knows who has left
  if (key !== ACCT_KEY || signInStands() || page.ended || net.mode) return;
  if (game.state === 'menu') return reload();
  // a farm that has become nobody's there, with its account gone, isn't written a second time
  const there = readText(shown.key) !== null;
  page.saved = there && (game.state === 'sleeping' || saveGame()); // a night was saved as it began
  page.ended = true;
  closeAll();
  panel.open();
  // a gift that must be taken, or a night, lets no panel open
  setInterval(panel.open, AGAIN);
});
