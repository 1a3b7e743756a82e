import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { placeFree } from '../../engine/page/says';
import { closePanels, toast } from '../../farm/page';
import { saved } from '../../farm/saved';
import { homeSaveLine } from '../../shell/home/kept-farms';
import { HUD_LINES } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { farmAt, summaryOf } from '../../shell/save-file';
import { paint, SETTING_ROWS } from '../../shell/settings-panel';
import { forHands } from '../../shell/words';
import { net } from '../net';
import { cloudRefused } from './cloud';
import { cloudMeet, cloudSync } from './compare';
import { moreFarms } from './farms';
import { cloud } from './state';
import { switchFarm, whyAway } from './switch';

// Tells the player at once when the account's farm was played separately on two devices.

const told = { once: false, wrong: false };

const panel = makePanel({
  id: 'cloudMoved',
  title: 'Você tem outra fazenda na nuvem',
  focus: 'cmGo',
  uncalled: true,
  draw: () => html`
    <p>Nada se perdeu: as duas estão guardadas. Escolha com qual você quer continuar.</p>
    ${told.wrong ? html`<p role="alert">${whyAway()}</p>` : nothing}
    <button id="cmGo" class="btn big" ?disabled=${cloud.busy} @click=${compare}>Ver as duas fazendas</button>
  `,
});

async function compare() {
  told.wrong = false;
  const met = cloudMeet();
  panel.refresh();
  told.wrong = !(await met);
  if (!panel.isOpen()) {
    if (told.wrong) toast(whyAway());
  } else if (cloud.conflict) panel.refresh();
  else closePanels();
}

cloudRefused.answer(async (left) => {
  if (game.state === 'menu') return cloudSync();
  await cloudMeet(left);
  tell();
});

/** True if the player has to choose one of the two farms, and no comparison is running. */
const open = () => cloud.conflict && !cloud.busy && !net.mode;

/** Opens the panel once, as soon as nothing else is on the screen. Called after every save. */
function tell() {
  if (!cloud.conflict) told.once = false;
  else if (!told.once && open() && placeFree('screen')) told.once = panel.open();
}
saved.after(tell);

const line = () =>
  open()
    ? forHands('Esta fazenda ainda não vai para a nuvem: lá há outra. Toque aqui para escolher')
    : '';
HUD_LINES.push(
  set(line, {
    press: () => {
      told.wrong = false;
      panel.open();
    },
  }),
);

/** Returns the fields of a settings row with a single button. The rows are redrawn after its action. */
const opens = (label: string, open: () => Promise<void>) => ({
  choices: () => [],
  now: () => '',
  choose: () => {},
  locked: html`<button class="btn sun" @click=${() => open().finally(paint)}>${label}</button>`,
});

SETTING_ROWS.Jogo.push(
  {
    id: 'stClash',
    label: 'Duas fazendas',
    shown: open,
    ...opens('Escolher', () => (game.state === 'menu' ? cloudSync() : compare())),
  },
  {
    id: 'stOther',
    label: 'Outra fazenda',
    get small() {
      const farm = farmAt(moreFarms()[0] ?? '');
      return farm ? homeSaveLine(summaryOf(farm)) : '';
    },
    shown: () => !cloud.conflict && !net.mode && moreFarms().length > 0,
    ...opens('Trocar', switchFarm),
  },
);
