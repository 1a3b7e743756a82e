import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { interruptPlayer } from '../../farm/building/arrange';
import { saveGame } from '../../farm/page';
import { readText } from '../../shell/device';
import { HUD_LINES } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { reloadGame } from '../../shell/profile/profile-panel';
import { currentFarm } from '../../shell/save-file';
import { net } from '../net';
import { ACCT_KEY, isSignInStored } from './state';

// Ends the game in this tab, with a message, when another tab has signed in or out.

/** Interval in ms at which a closed panel is opened again: nobody should play on in a tab that no longer saves. */
const REOPEN_INTERVAL = 500;

/** `hasEnded`: the game in this tab has ended. `isFarmSaved`: the farm was saved before that. */
const gameInThisTab = { hasEnded: false, isFarmSaved: false };

const panel = makePanel({
  id: 'otherAccount',
  title: 'A conta mudou em outra aba',
  focusId: 'oaGo',
  opensByItself: true,
  visitorAccess: true,
  draw: () => html`
    <p>
      ${gameInThisTab.isFarmSaved ? 'Sua fazenda está guardada até aqui.' : ''} Esta aba parou de salvar, para não
      misturar as fazendas.
    </p>
    <button id="oaGo" class="btn big" @click=${() => reloadGame()}>Voltar ao início</button>
  `,
});

HUD_LINES.push(() =>
  gameInThisTab.hasEnded ? 'Esta aba não salva mais: a conta mudou em outra' : '',
);
saveGame.wrap((inner) => () => !gameInThisTab.hasEnded && inner());

window.addEventListener('storage', ({ key }) => {
  // on a shared farm (`net.role`) the game may go on: the server saves that farm, and knows who has signed out
  if (key !== ACCT_KEY || isSignInStored() || gameInThisTab.hasEnded || net.role) return;
  if (game.state === 'menu') return reloadGame();
  // if the other tab has deleted the account, its farm has a new key and mustn't be saved under the old one
  const isFarmStored = readText(currentFarm.key) !== null;
  // don't save in the middle of the night: a sleeping player's farm was saved when they went to bed
  gameInThisTab.isFarmSaved = isFarmStored && (game.state === 'sleeping' || saveGame());
  gameInThisTab.hasEnded = true;
  interruptPlayer();
  panel.open();
  // the panel can't open while the player sleeps or has to accept a gift
  setInterval(panel.open, REOPEN_INTERVAL);
});
