import { html } from 'lit-html';
import { harvest } from '../../farm/field-work';
import { toast } from '../../farm/page';
import { saveSettings, settings } from '../../shell/settings';
import { SETTING_ROWS } from '../../shell/settings-panel';
import { CALLERS, makeWindow } from '../windows';
import { callApp, isAllowed, notificationApp, showTestNotification } from './phone';

// Asks for permission to show notifications. The system asks when the game starts, twice at most. If it never has, the
// game asks after a harvest or some minutes of play.

/** Number of starts at which the system may ask. */
const MAX_SYSTEM_REQUESTS = 2;
/** Seconds of play after which the game asks even without a harvest. */
const ASK_DELAY = 180;

const needsPermission = () => !!callApp((shell) => shell.avisosPrecisaPedir?.());

function requestPermission() {
  settings.avisosPerguntou = true;
  saveSettings();
  callApp((shell) => shell.avisosPedir?.());
}

/** Lets the system ask when the game starts. */
function avisosPedeJa() {
  if (
    !notificationApp() ||
    !settings.avisos ||
    settings.avisosSistema >= MAX_SYSTEM_REQUESTS ||
    !needsPermission()
  )
    return;
  settings.avisosSistema++;
  requestPermission();
}
setTimeout(avisosPedeJa, 2500);

let hasHarvested = false;
harvest.after((_, __, byWorker) => {
  if (!byWorker) hasHarvested = true;
});

CALLERS.avisos = {
  due: (played) =>
    (hasHarvested || played >= ASK_DELAY) &&
    !!notificationApp() &&
    !settings.avisosPerguntou &&
    settings.avisos &&
    needsPermission(),
  open() {
    settings.avisosPerguntou = true;
    saveSettings();
    panel.open();
  },
};

function refuse() {
  panel.close();
  toast('Tudo bem! Dá para ligar depois em Configurações > Notificações.');
}

const panel = makeWindow({
  id: 'avPergunta',
  title: '🔔 Quer receber avisos?',
  draw: () => html`
    <p>
      A gente avisa quando a colheita ficar pronta, quando tiver ovo e leite para recolher e quando a
      obra terminar. No máximo 3 por dia e nunca de noite.
    </p>
    <button id="avSim" class="btn go" @click=${() => {
      panel.close();
      requestPermission();
    }}>Sim, quero avisos</button>
    <button class="btn plain" @click=${refuse}>Agora não</button>
  `,
  focus: 'avSim',
  refuse,
});

const isBlocked = () => settings.avisos && isAllowed() === false;

/** What the row in the settings can do besides switching on and off. */
const ROW_ACTIONS: Record<string, () => void> = {
  pedir: () =>
    needsPermission() ? requestPermission() : callApp((shell) => shell.avisosAbrirConfig?.()),
  teste: () =>
    isAllowed()
      ? showTestNotification()
      : toast('As notificações estão bloqueadas no celular. Toque em Permitir.'),
};

SETTING_ROWS.Jogo.push({
  id: 'stAvisos',
  label: 'Notificações',
  get small() {
    return isBlocked() ? 'bloqueadas no celular' : 'colheita, bichos e obras';
  },
  shown: () => !!notificationApp(),
  choices: () =>
    isBlocked()
      ? [['pedir', 'Permitir']]
      : [['1', 'Sim'], ['0', 'Não'], ...(settings.avisos ? [['teste', '🔔'] as const] : [])],
  now: () => (isBlocked() ? 'pedir' : settings.avisos ? '1' : '0'),
  choose(value) {
    if (ROW_ACTIONS[value]) return void ROW_ACTIONS[value]();
    settings.avisos = value === '1';
    toast(settings.avisos ? 'Notificações ligadas.' : 'Notificações desligadas.');
  },
});
