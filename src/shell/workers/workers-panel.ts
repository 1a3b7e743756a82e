import './workers.css';
import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { toast } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import type { Worker } from '../../farm/workers/helper';
import { hireFee, hireWorker } from '../../farm/workers/hiring';
import { houseUpLocked, houseUpLvl, TRAB_MAX } from '../../farm/workers/house-up';
import { JOB_INFO } from '../../farm/workers/jobs';
import { meals } from '../../farm/workers/kitchen';
import { kitchenB, workerSlots, workers } from '../../farm/workers/worker';
import { makePanel } from '../panels';
import { crew, wkLight, workerFace } from './crew';
import { renderJobPick } from './job-cards';
import { padlock, renderHouseUp } from './upgrade';

/** Draws the content of the panel. Modules in upper layers wrap it to add to it. */
export const renderWorkers = hook((): unknown => {
  crew.jobPickFor = Math.max(
    Math.min(crew.jobPickFor, workers.length - 1),
    workers.length ? 0 : -1,
  );
  return html`
    <div id="workerList" role="radiogroup" aria-label="Trabalhadores">
      ${Array.from({ length: Math.max(TRAB_MAX, workers.length) }, (_, n) => seat(n))}
    </div>
    <div class="wk-below">${renderJobPick(redraw)}${renderHouseUp(redraw)}</div>
  `;
});

const panel = makePanel({
  id: 'workers',
  title: () => `Casa dos trabalhadores · nível ${workerSlots()}`,
  icon: 'b_casa_trab',
  head: renderInfo,
  draw: () => renderWorkers(),
});
const redraw = () => panel.refresh();

/** Opens the workers' panel, optionally with one of them chosen. */
export function openWorkers(worker?: Worker): void {
  const at = worker ? workers.indexOf(worker) : -1;
  if (at >= 0) crew.jobPickFor = at;
  panel.open();
}
SPOT_KINDS.trab = { use: () => openWorkers(), verb: 'Equipe', ring: true };

/** Draws the numbers of workers and meals. */
function renderInfo() {
  const slots = workerSlots();
  const ready = meals();
  const isShort = kitchenB() ? ready < workers.filter((worker) => !worker.fedToday).length : true;
  return html`
    <p id="workersInfo">
      ${workers.length} de ${plural(slots, 'vaga', 'vagas')} ·
      <span class=${isShort ? 'warn' : ''}>
        ${
          kitchenB()
            ? `${plural(ready, 'refeição', 'refeições')} na cozinha`
            : 'falta construir a cozinha'
        }
      </span>
    </p>
  `;
}

function seat(n: number) {
  const worker = workers[n];
  if (worker) return takenSeat(worker, n);
  return n < workerSlots() ? freeSeat() : lockedSeat(n + 1);
}

function takenSeat(worker: Worker, n: number) {
  const { name, icon, animal } = JOB_INFO[worker.job];
  const on = n === crew.jobPickFor;
  const choose = () => {
    crew.jobPickFor = n;
    redraw();
  };
  return html`
    <button
      class="card wk-seat ${on ? 'on' : ''} ${worker.warn ? 'warn' : ''}"
      role="radio"
      aria-checked=${on}
      title="${worker.name}: ${name}"
      @click=${choose}
    >
      <span class="wk-bust">
        ${workerFace(worker)}${wkLight(worker)}<i class="wk-badge ${animal ? 'beast' : ''}">${ico(icon)}</i>
      </span>
      <b>${worker.name}</b><small>${name}</small>
    </button>
  `;
}

function freeSeat() {
  const fee = hireFee();
  const hire = () => {
    hireWorker({ n: workers.length });
    redraw();
  };
  return html`
    <button class="card wk-seat free" title="Contratar" @click=${hire}>
      <span class="wk-bust">+</span>
      <b>Contratar</b>
      <small class=${game.coins < fee ? 'price short' : 'price'}>${ico('moeda', 's')}${fmtN(fee)}</small>
    </button>
  `;
}

function lockedSeat(n: number) {
  const locked = houseUpLocked(n);
  const tell = () =>
    toast(
      locked
        ? `A ${n}ª vaga libera no nível ${houseUpLvl(n)}: aí melhore a casa para o nível ${n}.`
        : `Melhore a casa para o nível ${n} para ter a ${n}ª vaga.`,
    );
  return html`
    <button class="card wk-seat locked" @click=${tell}>
      <span class="wk-bust">${padlock}</span>
      <b>${locked ? `Nível ${houseUpLvl(n)}` : `${n}ª vaga`}</b>
      <small>${locked ? `${n}ª vaga` : 'Melhore a casa'}</small>
    </button>
  `;
}
