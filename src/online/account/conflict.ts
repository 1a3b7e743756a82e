import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { isMessageAreaFree } from '../../engine/page/messages';
import { closePanels, toast } from '../../farm/page';
import { gameSaved } from '../../farm/saved';
import { homeSaveLine } from '../../shell/home/saved-farms';
import { HUD_LINES } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { storedFarmAt, summaryOf } from '../../shell/save-file';
import { closeSettings, drawSettings, SETTING_ROWS } from '../../shell/settings-panel';
import { adaptTextToControls } from '../../shell/words';
import { net } from '../net';
import { onDifferentServerCopy } from './cloud';
import { farmKeysWithoutButton } from './farms';
import { cloud } from './state';
import { cloudErrorText, switchFarm } from './switch-farm';
import { cloudSync, cloudSyncInGame } from './sync';

// Tells the player at once when the account's farm was played separately on two devices.

/**
 * State of the panel about the two farms. `wasShown`: it has been opened for this conflict. `hasFailed`: the player
 * wanted to see both farms, but the server's copy couldn't be loaded.
 */
const conflictNotice = { wasShown: false, hasFailed: false };

const conflictPanel = makePanel({
  id: 'cloudMoved',
  title: 'Você tem outra fazenda na nuvem',
  focusId: 'cmGo',
  opensByItself: true,
  draw: () => html`
    <p>Nada se perdeu: as duas estão guardadas. Escolha com qual você quer continuar.</p>
    ${conflictNotice.hasFailed ? html`<p role="alert">${cloudErrorText()}</p>` : nothing}
    <button id="cmGo" class="btn big" ?disabled=${cloud.busy} @click=${showBothFarms}>Ver as duas fazendas</button>
  `,
});

async function showBothFarms() {
  conflictNotice.hasFailed = false;
  const sync = cloudSyncInGame();
  conflictPanel.refresh();
  conflictNotice.hasFailed = !(await sync);
  if (!conflictPanel.isOpen()) {
    if (conflictNotice.hasFailed) toast(cloudErrorText());
  } else if (cloud.hasConflict) conflictPanel.refresh();
  else closePanels();
}

onDifferentServerCopy.answer(async (farmBeforeSync) => {
  if (game.state === 'menu') return cloudSync();
  await cloudSyncInGame(farmBeforeSync);
  showConflictPanelOnce();
});

/** True if the player has to choose one of the two farms. False while they are compared, or on a shared farm. */
const hasOpenConflict = () => cloud.hasConflict && !cloud.busy && !net.role;

/** Opens the panel about the two farms, once, as soon as nothing else is on the screen. Called after every save. */
function showConflictPanelOnce() {
  if (!cloud.hasConflict) conflictNotice.wasShown = false;
  else if (!conflictNotice.wasShown && hasOpenConflict() && isMessageAreaFree('screen'))
    conflictNotice.wasShown = conflictPanel.open();
}
gameSaved.after(showConflictPanelOnce);

const hudText = () =>
  hasOpenConflict()
    ? adaptTextToControls(
        'Esta fazenda ainda não vai para a nuvem: lá há outra. Toque aqui para escolher',
      )
    : '';
HUD_LINES.push(
  setFields(hudText, {
    onPress: () => {
      conflictNotice.hasFailed = false;
      conflictPanel.open();
    },
  }),
);

/** Returns the fields of a settings row with a single button. The rows are redrawn after its action. */
const buttonRow = (label: string, onClick: () => Promise<void>) => ({
  options: () => [],
  currentValue: () => '',
  choose: () => {},
  contentInsteadOfOptions: html`<button class="btn sun" @click=${() => onClick().finally(drawSettings)}>${label}</button>`,
});

SETTING_ROWS.Jogo.push(
  {
    id: 'stClash',
    label: 'Duas fazendas',
    isShown: hasOpenConflict,
    ...buttonRow('Escolher', () => {
      if (game.state !== 'menu') return showBothFarms();
      closeSettings(); // on a phone, it would cover an error message
      return cloudSync();
    }),
  },
  {
    id: 'stOther',
    label: 'Outra fazenda',
    get hint() {
      const farm = storedFarmAt(farmKeysWithoutButton()[0] ?? '');
      return farm ? homeSaveLine(summaryOf(farm)) : '';
    },
    isShown: () => !cloud.hasConflict && !net.role && farmKeysWithoutButton().length > 0,
    ...buttonRow('Trocar', switchFarm),
  },
);
