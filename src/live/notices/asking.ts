import { html } from 'lit-html';
import { harvest } from '../../farm/field-work';
import { toast } from '../../farm/page';
import { saveSettings, settings } from '../../shell/settings';
import { SETTING_ROWS } from '../../shell/settings-panel';
import { CALLERS, makeWindow } from '../windows';
import { allowed, ask, phone, testRing } from './phone';

// Whether the phone may ring: the system asks at the start, on two starts at most; whoever it never
// asked is asked by the game, after a harvest or some minutes of play.

const STARTS = 2;
/** Seconds of play after which it is asked anyway. */
const PLAYED = 180;

const mustAsk = () => !!ask((shell) => shell.avisosPrecisaPedir?.());

function systemAsks() {
  settings.avisosPerguntou = true;
  saveSettings();
  ask((shell) => shell.avisosPedir?.());
}

/** The first thing that an app asks. */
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

/** What the row in the settings can do besides on and off. */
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
