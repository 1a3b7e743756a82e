import './double-work.css';
import { html } from 'lit-html';
import { adExiste, adVer } from '../../../defence/tools/ad-fix';
import { setFields } from '../../../engine/core/set';
import { onLeaveFarm } from '../../../engine/core/timers';
import { ico } from '../../../engine/icons/icons';
import { obraRelogio } from '../../../farm/building/speed-up';
import { multiplayerRole } from '../../../farm/deed';
import { floatTextOnFarm } from '../../../farm/news';
import { toast } from '../../../farm/page';
import { updateWorkers, workHours } from '../../../farm/workers/day';
import { JOB_INFO } from '../../../farm/workers/jobs';
import { workers } from '../../../farm/workers/worker';
import { renderWorkers } from '../../../shell/workers/workers-panel';
import { OBRA_ICO_PLAY } from '../art';
import { adOferta } from '../card';
import { adPorque, adPronto } from '../video';

/** Seconds for which the workers are twice as fast after a video. */
const AD_TRAB_S = 60;
/** Seconds between two "×2" texts over the workers. */
const FLOATING_TEXT_INTERVAL = 1.6;

const doubleWork = {
  /** seconds of double speed left; they pass only during play */
  timeLeft: 0,
  /** seconds until the next "×2" texts */
  floatingTextDelay: 0,
};
onLeaveFarm(() => {
  doubleWork.timeLeft = 0;
});

updateWorkers.wrap((inner) => (dt) => inner(doubleWork.timeLeft > 0 ? 2 * dt : dt));

function startDoubleWork() {
  setFields(doubleWork, { timeLeft: AD_TRAB_S, floatingTextDelay: 0 });
  toast('Seus trabalhadores estão animados: trabalham em dobro por 1 minuto!');
}

/** Counts down the time of double speed, and shows "×2" over the workers until it ends. */
export function updateDoubleWork(dt: number): void {
  if (!doubleWork.timeLeft) return;
  doubleWork.timeLeft = Math.max(0, doubleWork.timeLeft - dt);
  doubleWork.floatingTextDelay -= dt;
  if (doubleWork.floatingTextDelay <= 0) {
    doubleWork.floatingTextDelay = FLOATING_TEXT_INTERVAL;
    for (const worker of workers)
      if (!worker.isHidden) floatTextOnFarm(worker.pos, 2.5, '×2', 'gold', 0.9);
  }
  if (!doubleWork.timeLeft) toast('Os trabalhadores voltaram ao ritmo normal.');
}

/** Offers double speed if any worker is working. */
export function offerDoubleWork(): void {
  const isAnyoneWorking = workers.some(
    (worker) => worker.fedToday && !JOB_INFO[worker.job].isDayOff,
  );
  if (doubleWork.timeLeft || !workHours() || !isAnyoneWorking) return;
  adOferta({
    kind: 'trabalhador',
    icon: 'martelo',
    title: 'Trabalhadores animados',
    text: 'Veja um anúncio e eles trabalham em dobro por 1 minuto',
    giveReward: startDoubleWork,
  });
}

const watchVideo = () => {
  if (!doubleWork.timeLeft) adVer('trabalhador', startDoubleWork);
};

/** Renders the offer of double speed, or the time that is left of it, for the panel of the workers. */
function renderDoubleWorkCard() {
  if (doubleWork.timeLeft) {
    return html`
      <p id="adTrab" class="card">
        ${ico('martelo')}<b>Trabalhando em dobro · ${obraRelogio(Math.ceil(doubleWork.timeLeft))}</b>
      </p>
    `;
  }
  const isWorkTime = workHours();
  const description = isWorkTime
    ? 'Por 1 minuto, todos trabalham duas vezes mais rápido'
    : 'Só de dia, quando eles estão trabalhando';
  return html`
    <p id="adTrab" class="card">
      ${ico('martelo')}
      <span><b>Trabalho em dobro</b><small>${(!adPronto() && adPorque()) || description}</small></span>
      <button class="btn ad-breathe" ?disabled=${!isWorkTime} @click=${watchVideo}>
        ${OBRA_ICO_PLAY}Ver anúncio
      </button>
    </p>
  `;
}

renderWorkers.wrap((inner) => () => {
  const workerList = inner();
  return adExiste() && multiplayerRole() !== 'guest' && workers.length
    ? html`${renderDoubleWorkCard()}${workerList}`
    : workerList;
});
