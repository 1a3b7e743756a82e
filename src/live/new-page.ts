import { html, nothing } from 'lit-html';
import { now } from '../engine/core/later';
import { $ } from '../engine/core/page';
import { set } from '../engine/core/set';
import { pictureLost, stage } from '../engine/core/stage';
import { netMode } from '../farm/deed';
import { offerNewPage } from '../farm/fetched';
import { saveGame } from '../farm/page';
import { wantsRoom } from '../online/room/entering';
import { updateTarget } from '../shell/controls/aim';
import { storageForbidden } from '../shell/device';
import { handOn, wants } from '../shell/home/wishes';
import { openAnew } from '../shell/profile/profile-panel';
import { onlyLooks, shown } from '../shell/save-file';
import { makeWindow } from './windows';

// When only a page that is opened anew helps, the farm is saved first.

function goOnAnew() {
  if (netMode()) wantsRoom();
  else wants('fazenda', shown.key);
  if (kept.safe) onlyLooks(); // since then he has only pressed this button
  handOn();
  openAnew();
}

const button = (id: string) =>
  html`<button id=${id} class="btn go" @click=${goOnAnew}>Abrir de novo</button>`;

/** The farm was saved, by this page or by a host. */
const kept = { safe: false };
const keep = () => {
  kept.safe = saveGame() || netMode() === 'guest';
};
/** Where the browser forbids storage only the button takes a farm along. */
const safe = () =>
  kept.safe && (netMode() || !storageForbidden()) ? 'Sua fazenda está salva.' : '';

const old = makeWindow({
  id: 'pageOld',
  title: 'Abra o jogo de novo',
  draw: () => html`
    <p>
      Deve ter chegado uma versão nova do jogo: para continuar, a página precisa abrir de novo. ${safe()}
    </p>
    ${button('pageOldGo')}
  `,
  focus: 'pageOldGo',
  pauses: true,
  uncalled: true, // it may come just when somebody wakes the device with a tap
});

offerNewPage.answer(() => {
  keep();
  old.open();
});

/** Seconds in which a lost picture mostly comes back, and between two looks. */
const HOPE = 8;
const LOOK = 1;

const blind = { since: 0, look: 0, over: false };

const lost = makeWindow({
  id: 'pageBlind',
  title: 'A imagem parou',
  draw: () => html`
    <p role="status">
      ${
        blind.over
          ? `Ela não voltou. ${safe()} Abra a página de novo para continuar.`
          : `${netMode() ? 'A' : 'O jogo está em pausa, e a'} imagem volta sozinha em instantes.`
      }
    </p>
    ${blind.over ? button('pageBlindGo') : nothing}
  `,
  focus: 'pageBlindGo',
  pauses: true,
  firm: true,
  refuse: () => {},
});

/** The night may be passing, or the start screen lie in front: then it is told afterwards. */
function tellLost() {
  if (lost.open()) {
    (document.activeElement as HTMLElement | null)?.blur(); // no key may reach a button behind it
    updateTarget(); // no frame comes that would take the pointer's hint away
  }
  if (blind.over || !lost.isOpen() || now() - blind.since < HOPE) return;
  keep();
  blind.over = true;
  lost.refresh();
  $('pageBlindGo')?.focus({ preventScroll: true });
}

pictureLost.answer(() => {
  window.clearInterval(blind.look);
  lost.close();
  if (!stage.lost) return;
  set(blind, { since: now(), over: false });
  tellLost();
  blind.look = window.setInterval(tellLost, 1000 * LOOK);
});
