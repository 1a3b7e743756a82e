import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { isAreaFree } from '../../engine/page/says';
import { closePanels, toast } from '../../farm/page';
import { gameSaved } from '../../farm/saved';
import { homeSaveLine } from '../../shell/home/kept-farms';
import { HUD_LINES } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { farmAt, summaryOf } from '../../shell/save-file';
import { drawSettings, SETTING_ROWS } from '../../shell/settings-panel';
import { textForControls } from '../../shell/words';
import { net } from '../net';
import { onDifferentCopy } from './cloud';
import { cloudSync, cloudSyncInGame } from './compare';
import { farmsWithoutButton } from './farms';
import { cloud } from './state';
import { cloudErrorText, switchFarm } from './switch';

// Tells the player at once when the account's farm was played separately on two devices.

const told = { once: false, wrong: false };

const panel = makePanel({
  id: 'cloudMoved',
  title: 'Você tem outra fazenda na nuvem',
  focus: 'cmGo',
  uncalled: true,
  draw: () => html`
    <p>Nada se perdeu: as duas estão guardadas. Escolha com qual você quer continuar.</p>
    ${told.wrong ? html`<p role="alert">${cloudErrorText()}</p>` : nothing}
    <button id="cmGo" class="btn big" ?disabled=${cloud.busy} @click=${showBothFarms}>Ver as duas fazendas</button>
  `,
});

async function showBothFarms() {
  told.wrong = false;
  const met = cloudSyncInGame();
  panel.refresh();
  told.wrong = !(await met);
  if (!panel.isOpen()) {
    if (told.wrong) toast(cloudErrorText());
  } else if (cloud.conflict) panel.refresh();
  else closePanels();
}

onDifferentCopy.answer(async (left) => {
  if (game.state === 'menu') return cloudSync();
  await cloudSyncInGame(left);
  showPanelOnce();
});

/** True if the player has to choose one of the two farms, and no comparison is running. */
const hasOpenConflict = () => cloud.conflict && !cloud.busy && !net.mode;

/** Opens the panel once, as soon as nothing else is on the screen. Called after every save. */
function showPanelOnce() {
  if (!cloud.conflict) told.once = false;
  else if (!told.once && hasOpenConflict() && isAreaFree('screen')) told.once = panel.open();
}
gameSaved.after(showPanelOnce);

const hudText = () =>
  hasOpenConflict()
    ? textForControls(
        'Esta fazenda ainda não vai para a nuvem: lá há outra. Toque aqui para escolher',
      )
    : '';
HUD_LINES.push(
  set(hudText, {
    press: () => {
      told.wrong = false;
      panel.open();
    },
  }),
);

/** Returns the fields of a settings row with a single button. The rows are redrawn after its action. */
const buttonRow = (label: string, open: () => Promise<void>) => ({
  choices: () => [],
  now: () => '',
  choose: () => {},
  locked: html`<button class="btn sun" @click=${() => open().finally(drawSettings)}>${label}</button>`,
});

SETTING_ROWS.Jogo.push(
  {
    id: 'stClash',
    label: 'Duas fazendas',
    shown: hasOpenConflict,
    ...buttonRow('Escolher', () => (game.state === 'menu' ? cloudSync() : showBothFarms())),
  },
  {
    id: 'stOther',
    label: 'Outra fazenda',
    get small() {
      const farm = farmAt(farmsWithoutButton()[0] ?? '');
      return farm ? homeSaveLine(summaryOf(farm)) : '';
    },
    shown: () => !cloud.conflict && !net.mode && farmsWithoutButton().length > 0,
    ...buttonRow('Trocar', switchFarm),
  },
);
