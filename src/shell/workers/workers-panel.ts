import './workers.css';
import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { toast } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import { hireFee, hireWorker } from '../../farm/workers/hiring';
import { houseUpLocked, houseUpLvl, TRAB_MAX } from '../../farm/workers/house-upgrades';
import { JOB_INFO } from '../../farm/workers/jobs';
import { meals } from '../../farm/workers/kitchen';
import { kitchenB, workerSlots, workers } from '../../farm/workers/worker';
import type { Worker } from '../../farm/workers/worker-types';
import { makePanel } from '../panels';
import { renderStatusLight, workerFace, workerSelection } from './crew';
import { renderJobPick } from './job-cards';
import { padlock, renderHouseUpgrade } from './upgrade';

/** Draws the content of the workers' panel. Modules in upper layers wrap it to add to it. */
export const renderWorkers = hook((): unknown => {
  workerSelection.chosenIndex = Math.max(
    Math.min(workerSelection.chosenIndex, workers.length - 1),
    workers.length ? 0 : -1,
  );
  return html`
    <div id="workerList" role="radiogroup" aria-label="Trabalhadores">
      ${Array.from({ length: Math.max(TRAB_MAX, workers.length) }, (_, index) => renderWorkerSlot(index))}
    </div>
    <div class="wk-below">${renderJobPick()}${renderHouseUpgrade()}</div>
  `;
});

const panel = makePanel({
  id: 'workers',
  title: () => `Casa dos trabalhadores · nível ${workerSlots()}`,
  icon: 'b_casa_trab',
  headerContent: renderWorkerAndMealCounts,
  draw: () => renderWorkers(),
});

/** Opens the workers' panel, optionally with one of them chosen. */
export function openWorkers(worker?: Worker): void {
  const index = worker ? workers.indexOf(worker) : -1;
  if (index >= 0) workerSelection.chosenIndex = index;
  panel.open();
}
SPOT_KINDS.trab = { use: () => openWorkers(), buttonLabel: 'Equipe', hasGroundRing: true };

/** Draws the numbers of workers and meals. */
function renderWorkerAndMealCounts() {
  const slotCount = workerSlots();
  const readyMeals = meals();
  const hasTooFewMeals = kitchenB()
    ? readyMeals < workers.filter((worker) => !worker.fedToday).length
    : true;
  return html`
    <p id="workersInfo">
      ${workers.length} de ${plural(slotCount, 'vaga', 'vagas')} ·
      <span class=${hasTooFewMeals ? 'warn' : ''}>
        ${
          kitchenB()
            ? `${plural(readyMeals, 'refeição', 'refeições')} na cozinha`
            : 'falta construir a cozinha'
        }
      </span>
    </p>
  `;
}

function renderWorkerSlot(index: number) {
  const worker = workers[index];
  if (worker) return renderTakenSlot(worker, index);
  return index < workerSlots() ? renderFreeSlot() : renderLockedSlot(index + 1);
}

function renderTakenSlot(worker: Worker, index: number) {
  const { name, icon, caresForAnimals } = JOB_INFO[worker.job];
  const isChosen = index === workerSelection.chosenIndex;
  return html`
    <button
      class="card wk-seat ${isChosen ? 'on' : ''} ${worker.needsAttention ? 'warn' : ''}"
      role="radio"
      aria-checked=${isChosen}
      title="${worker.name}: ${name}"
      @click=${() => (workerSelection.chosenIndex = index)}
    >
      <span class="wk-bust">
        ${workerFace(worker)}${renderStatusLight(worker)}<i class="wk-badge ${caresForAnimals ? 'beast' : ''}">${ico(icon)}</i>
      </span>
      <b>${worker.name}</b><small>${name}</small>
    </button>
  `;
}

function renderFreeSlot() {
  const fee = hireFee();
  return html`
    <button class="card wk-seat free" title="Contratar" @click=${() => hireWorker({ n: workers.length })}>
      <span class="wk-bust">+</span>
      <b>Contratar</b>
      <small class=${game.coins < fee ? 'price short' : 'price'}>${ico('moeda', 's')}${fmtN(fee)}</small>
    </button>
  `;
}

function renderLockedSlot(seatNumber: number) {
  const isLevelTooLow = houseUpLocked(seatNumber);
  const explain = () =>
    toast(
      isLevelTooLow
        ? `A ${seatNumber}ª vaga libera no nível ${houseUpLvl(seatNumber)}: aí melhore a casa para o nível ${seatNumber}.`
        : `Melhore a casa para o nível ${seatNumber} para ter a ${seatNumber}ª vaga.`,
    );
  return html`
    <button class="card wk-seat locked" @click=${explain}>
      <span class="wk-bust">${padlock}</span>
      <b>${isLevelTooLow ? `Nível ${houseUpLvl(seatNumber)}` : `${seatNumber}ª vaga`}</b>
      <small>${isLevelTooLow ? `${seatNumber}ª vaga` : 'Melhore a casa'}</small>
    </button>
  `;
}
