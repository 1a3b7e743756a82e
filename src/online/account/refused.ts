import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { closePanels, toast } from '../../farm/page';
import { saved } from '../../farm/saved';
import { homeSaveLine } from '../../shell/home/home';
import { HUD_LINES } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { summaryOf } from '../../shell/save-file';
import { paint, SETTING_ROWS } from '../../shell/settings-panel';
import { net } from '../net';
import { cloudRefused } from './cloud';
import { cloudMeet, cloudSync, offerOther, otherFarm } from './compare';
import { cloud } from './state';

// Both farms of an account have gone on, on two devices: the player hears of it at once.

const told = { once: false, busy: false, wrong: false };

const SILENT = 'A nuvem não respondeu. Confira a internet e tente de novo.';

const panel = makePanel({
  id: 'cloudMoved',
  title: 'Sua fazenda mudou em outro aparelho',
  focus: 'cmGo',
  draw: () => html`
    <p>
      Nada se perdeu: a fazenda de lá e a daqui estão guardadas. Escolha com qual você quer continuar.
    </p>
    ${told.wrong ? html`<p role="alert">${SILENT}</p>` : nothing}
    <button id="cmGo" class="btn big" ?disabled=${told.busy} @click=${compare}>Ver as duas fazendas</button>
  `,
});

async function compare() {
  Object.assign(told, { busy: true, wrong: false });
  panel.refresh();
  told.wrong = !(await cloudMeet());
  told.busy = false;
  if (!panel.isOpen()) {
    if (told.wrong) toast(SILENT);
  } else if (cloud.conflict) panel.refresh();
  else closePanels();
}

cloudRefused.answer(() => {
  cloud.conflict = true;
  if (game.state === 'menu') void cloudSync();
  else tell();
});

/** As soon as no other panel is open: closing one saves the game. */
function tell() {
  if (!cloud.conflict) told.once = false;
  else if (!told.once && !net.mode) told.once = panel.open();
}
saved.after(tell);

HUD_LINES.push(() =>
  cloud.conflict && !net.mode
    ? 'Esta fazenda não vai para a nuvem: ela mudou em outro aparelho'
    : '',
);

/** A row with one button in place of choices; what it opens may change the rows. */
const opens = (label: string, open: () => Promise<void>) => ({
  choices: () => [],
  now: () => '',
  choose: () => {},
  locked: html`<button class="btn sun" @click=${() => open().finally(paint)}>${label}</button>`,
});

SETTING_ROWS.Jogo.push(
  {
    id: 'stClash',
    label: 'Fazenda em dois aparelhos',
    shown: () => cloud.conflict && !net.mode,
    ...opens('Escolher', () => (game.state === 'menu' ? cloudSync() : compare())),
  },
  {
    id: 'stOther',
    label: 'Outra fazenda',
    get small() {
      const farm = otherFarm();
      return farm ? homeSaveLine(summaryOf(farm)) : '';
    },
    shown: () => !cloud.conflict && !net.mode && otherFarm() !== null,
    ...opens('Ver', offerOther),
  },
);
