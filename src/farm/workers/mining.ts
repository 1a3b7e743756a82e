import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { randomBetween, randomSource } from '../../engine/core/random';
import { sfx } from '../../engine/sound/sfx';
import { itemCountText } from '../items';
import { floatTextOnFarm } from '../news';
import { playSoundsAt } from '../spatial-sound';
import { addToWorkerBag, wBagCount, wBagFull } from './goods';
import { JOB_INFO } from './jobs';
import { TASKS } from './tasks';
import type { NoTaskReason, Worker, WorkerTask } from './worker-types';

/** Returns the point in front of the mine's entrance; null if there is no mine. */
export const mineEntrancePoint = hook((): Pos | null => null);

/** Number of ores that a worker brings back from one trip. */
const ORES_PER_TRIP = 3;

/** Probability of each ore. */
const MINA_SORTE = [
  ['cobre', 0.45],
  ['ferro', 0.42],
  ['ouro', 0.13],
] as const;

/** Returns a random ore. */
function randomOre(): string {
  let roll = randomSource.next();
  for (const [ore, probability] of MINA_SORTE) {
    if (roll < probability) return ore;
    roll -= probability;
  }
  return MINA_SORTE[0][0];
}

/** Gives the worker random ores. Returns a text that lists them. */
export function mineLoot(worker: Worker, oreCount: number): string {
  const foundOres = new Map<string, number>();
  for (let i = 0; i < oreCount; i++) {
    const ore = randomOre();
    addToWorkerBag(worker, ore, 1);
    foundOres.set(ore, (foundOres.get(ore) ?? 0) + 1);
  }
  return [...foundOres].map(([ore, count]) => `+${itemCountText(count, ore)}`).join(' · ');
}

/** True if the worker is inside the mine. */
export const inMineNow = ({ action, task }: Worker) => action !== null && task?.kind === 'minerar';

/** Called when a worker has to leave the mine early. Gives them fewer ores, in proportion to the time spent there. */
export function leaveMine(worker: Worker): void {
  if (!worker.action || !inMineNow(worker)) return;
  mineLoot(
    worker,
    Math.floor(
      (ORES_PER_TRIP - wBagCount(worker, 'minerio')) *
        Math.min(1, worker.action.elapsed / worker.action.duration),
    ),
  );
}

TASKS.minerar = {
  onTheWayTexts: ['Indo para a mina', 'Indo à mina'],
  workingTexts: ['Minerando lá dentro da mina', 'Na mina'],
  tool: 'picareta',
  duration: () => randomBetween(55, 65),
  isPossible: (_mine, worker) => worker.job === 'mina' && !wBagFull(worker),
  finishAction: (_mine, worker) => {
    const loot = mineLoot(worker, ORES_PER_TRIP - wBagCount(worker, 'minerio'));
    if (loot) floatTextOnFarm(worker.pos, 2.2, loot, 'info');
    playSoundsAt(worker.pos, 24, () => sfx.fall());
    return true;
  },
};

JOB_INFO.mina.hasWorkplace = () => mineEntrancePoint() !== null;
JOB_INFO.mina.findTask = (worker): WorkerTask | NoTaskReason => {
  const entrance = mineEntrancePoint();
  if (!entrance) return { status: 'Sem mina', shortStatus: 'Sem mina', needsAttention: true };
  return {
    kind: 'minerar',
    target: `mina:${worker.name}`,
    x: entrance.x,
    z: entrance.z,
    arrivalDistance: 0.8,
  };
};
