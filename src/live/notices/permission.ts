import { html } from 'lit-html';
import { harvest } from '../../farm/field-work';
import { toast } from '../../farm/page';
import { saveSettings, settings } from '../../shell/settings';
import { SETTING_ROWS } from '../../shell/settings-panel';
import { AUTO_OPENING_WINDOWS, makeWindow } from '../windows';
import {
  areNotificationsAllowed,
  callApp,
  findNotificationApp,
  showTestNotification,
} from './phone';

// Asks the player for permission to show notifications. The phone's system asks when the game starts, twice at most. If
// it didn't, for example because notifications were switched off in the settings, the game itself asks after a harvest
// or some minutes of play.

/** Maximum number of starts of the game at which the phone's system asks for permission. */
const MAX_SYSTEM_REQUESTS = 2;
/** Seconds of play after which the game asks even without a harvest. */
const PERMISSION_REQUEST_DELAY = 180;

const needsPermission = () => !!callApp((app) => app.avisosPrecisaPedir?.());

function requestPermission() {
  settings.avisosPerguntou = true;
  saveSettings();
  callApp((app) => app.avisosPedir?.());
}

/** Lets the phone's system ask for permission when the game starts. */
function avisosPedeJa() {
  if (
    !findNotificationApp() ||
    !settings.avisos ||
    settings.avisosSistema >= MAX_SYSTEM_REQUESTS ||
    !needsPermission()
  )
    return;
  settings.avisosSistema++;
  requestPermission();
}
setTimeout(avisosPedeJa, 2500);

/** True if the player has harvested since the page opened. */
let hasHarvested = false;
harvest.after((_, __, byWorker) => {
  if (!byWorker) hasHarvested = true;
});

AUTO_OPENING_WINDOWS.avisos = {
  isDue: (secondsPlayed) =>
    (hasHarvested || secondsPlayed >= PERMISSION_REQUEST_DELAY) &&
    !!findNotificationApp() &&
    !settings.avisosPerguntou &&
    settings.avisos &&
    needsPermission(),
  open() {
    settings.avisosPerguntou = true;
    saveSettings();
    permissionWindow.open();
  },
};

function declineNotifications() {
  permissionWindow.close();
  toast('Tudo bem! Dá para ligar depois em Configurações > Notificações.');
}

const permissionWindow = makeWindow({
  id: 'avPergunta',
  title: '🔔 Quer receber avisos?',
  draw: () => html`
    <p>
      A gente avisa quando a colheita ficar pronta, quando tiver ovo e leite para recolher e quando a
      obra terminar. No máximo 3 por dia e nunca de noite.
    </p>
    <button id="avSim" class="btn go" @click=${() => {
      permissionWindow.close();
      requestPermission();
    }}>Sim, quero avisos</button>
    <button class="btn plain" @click=${declineNotifications}>Agora não</button>
  `,
  focusId: 'avSim',
  onDismiss: declineNotifications,
});

/** True if the player wants notifications, but the phone doesn't allow them. */
const areNotificationsBlocked = () => settings.avisos && areNotificationsAllowed() === false;

/** What the extra buttons in the setting for notifications do: ask for permission, and show a test notification. */
const NOTIFICATION_BUTTON_ACTIONS: Record<string, () => void> = {
  pedir: () =>
    needsPermission() ? requestPermission() : callApp((app) => app.avisosAbrirConfig?.()),
  teste: () =>
    areNotificationsAllowed()
      ? showTestNotification()
      : toast('As notificações estão bloqueadas no celular. Toque em Permitir.'),
};

SETTING_ROWS.Jogo.push({
  id: 'stAvisos',
  label: 'Notificações',
  get hint() {
    return areNotificationsBlocked() ? 'bloqueadas no celular' : 'colheita, bichos e obras';
  },
  isShown: () => !!findNotificationApp(),
  options: () =>
    areNotificationsBlocked()
      ? [['pedir', 'Permitir']]
      : [['1', 'Sim'], ['0', 'Não'], ...(settings.avisos ? [['teste', '🔔'] as const] : [])],
  currentValue: () => (areNotificationsBlocked() ? 'pedir' : settings.avisos ? '1' : '0'),
  choose(value) {
    if (NOTIFICATION_BUTTON_ACTIONS[value]) return void NOTIFICATION_BUTTON_ACTIONS[value]();
    settings.avisos = value === '1';
    toast(settings.avisos ? 'Notificações ligadas.' : 'Notificações desligadas.');
  },
});
