import './double-work.css';
import { html } from 'lit-html';
import { adExiste, adVer } from '../../../defence/tools/ad-fix';
import { onLeaveFarm } from '../../../engine/core/later';
import { set } from '../../../engine/core/set';
import { ico } from '../../../engine/icons/icons';
import { obraRelogio } from '../../../farm/building/hurry';
import { netMode } from '../../../farm/deed';
import { showFarmText } from '../../../farm/news';
import { toast } from '../../../farm/page';
import { updateWorkers, workHours } from '../../../farm/workers/day';
import { JOB_INFO } from '../../../farm/workers/jobs';
import { workers } from '../../../farm/workers/worker';
import { renderWorkers } from '../../../shell/workers/workers-panel';
import { OBRA_ICO_PLAY } from '../art';
import { adOferta } from '../card';
import { adPorque, adPronto } from '../watch';

/** Seconds of double speed for watching a video. */
const AD_TRAB_S = 60;
/** Seconds between two "×2" signs over the workers. */
const SIGN_INTERVAL = 1.6;

const doubleWork = {
  /** seconds left; they pass only during play */
  left: 0,
  sign: 0,
};
onLeaveFarm(() => {
  doubleWork.left = 0;
});

updateWorkers.wrap((inner) => (dt) => inner(doubleWork.left > 0 ? 2 * dt : dt));

function startDoubleWork() {
  set(doubleWork, { left: AD_TRAB_S, sign: 0 });
  toast('Seus trabalhadores estão animados: trabalham em dobro por 1 minuto!');
}

/** Counts the double speed down, and shows it over the workers. */
export function updateDoubleWork(dt: number): void {
  if (!doubleWork.left) return;
  doubleWork.left = Math.max(0, doubleWork.left - dt);
  doubleWork.sign -= dt;
  if (doubleWork.sign <= 0) {
    doubleWork.sign = SIGN_INTERVAL;
    for (const w of workers) if (!w.hidden) showFarmText(w.pos, 2.5, '×2', 'gold', 0.9);
  }
  if (!doubleWork.left) toast('Os trabalhadores voltaram ao ritmo normal.');
}

export function offerDouble(): void {
  const busy = workers.some((w) => w.fedToday && !JOB_INFO[w.job].off);
  if (doubleWork.left || !workHours() || !busy) return;
  adOferta({
    tipo: 'trabalhador',
    ico: 'martelo',
    tit: 'Trabalhadores animados',
    sub: 'Veja um anúncio e eles trabalham em dobro por 1 minuto',
    premio: startDoubleWork,
  });
}

const watchVideo = () => {
  if (!doubleWork.left) adVer('trabalhador', startDoubleWork);
};

function box() {
  if (doubleWork.left) {
    return html`
      <p id="adTrab" class="card">
        ${ico('martelo')}<b>Trabalhando em dobro · ${obraRelogio(Math.ceil(doubleWork.left))}</b>
      </p>
    `;
  }
  const open = workHours();
  const says = open
    ? 'Por 1 minuto, todos trabalham duas vezes mais rápido'
    : 'Só de dia, quando eles estão trabalhando';
  return html`
    <p id="adTrab" class="card">
      ${ico('martelo')}
      <span><b>Trabalho em dobro</b><small>${(!adPronto() && adPorque()) || says}</small></span>
      <button class="btn ad-breathe" ?disabled=${!open} @click=${watchVideo}>
        ${OBRA_ICO_PLAY}Ver anúncio
      </button>
    </p>
  `;
}

renderWorkers.wrap((inner) => () => {
  const rest = inner();
  return adExiste() && netMode() !== 'guest' && workers.length ? html`${box()}${rest}` : rest;
});
