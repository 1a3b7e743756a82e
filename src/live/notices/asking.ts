import { html } from 'lit-html';
import { harvest } from '../../farm/field-work';
import { toast } from '../../farm/page';
import { saveSettings, settings } from '../../shell/settings';
import { SETTING_ROWS } from '../../shell/settings-panel';
import { CALLERS, makeWindow } from '../windows';
import { allowed, ask, phone, testRing } from './phone';

// Asks for permission to show notifications. The system asks when the game starts, twice at most. If it never has, the
// game asks after a harvest or some minutes of play.

/** Number of starts at which the system may ask. */
const STARTS = 2;
/** Seconds of play after which the game asks even without a harvest. */
const PLAYED = 180;

const mustAsk = () => !!ask((shell) => shell.avisosPrecisaPedir?.());

function systemAsks() {
  settings.avisosPerguntou = true;
  saveSettings();
  ask((shell) => shell.avisosPedir?.());
}

/** Lets the system ask when the game starts. */
function avisosPedeJa() {
  if (!phone() || !settings.avisos || settings.avisosSistema >= STARTS || !mustAsk()) return;
  settings.avisosSistema++;
  systemAsks();
}
setTimeout(avisosPedeJa, 2500);

let harvested = false;
harvest.after((_, __, byWorker) => {
  if (!byWorker) harvested = true;
});

CALLERS.avisos = {
  due: (played) =>
    (harvested || played >= PLAYED) &&
    !!phone() &&
    !settings.avisosPerguntou &&
    settings.avisos &&
    mustAsk(),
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
      systemAsks();
    }}>Sim, quero avisos</button>
    <button class="btn plain" @click=${refuse}>Agora não</button>
  `,
  focus: 'avSim',
  refuse,
});

const blocked = () => settings.avisos && allowed() === false;

/** What the row in the settings can do besides switching on and off. */
const DOES: Record<string, () => void> = {
  pedir: () => (mustAsk() ? systemAsks() : ask((shell) => shell.avisosAbrirConfig?.())),
  teste: () =>
    allowed()
      ? testRing()
      : toast('As notificações estão bloqueadas no celular. Toque em Permitir.'),
};

SETTING_ROWS.Jogo.push({
  id: 'stAvisos',
  label: 'Notificações',
  get small() {
    return blocked() ? 'bloqueadas no celular' : 'colheita, bichos e obras';
  },
  shown: () => !!phone(),
  choices: () =>
    blocked()
      ? [['pedir', 'Permitir']]
      : [['1', 'Sim'], ['0', 'Não'], ...(settings.avisos ? [['teste', '🔔'] as const] : [])],
  now: () => (blocked() ? 'pedir' : settings.avisos ? '1' : '0'),
  choose(value) {
    if (DOES[value]) return void DOES[value]();
    settings.avisos = value === '1';
    toast(settings.avisos ? 'Notificações ligadas.' : 'Notificações desligadas.');
  },
});
