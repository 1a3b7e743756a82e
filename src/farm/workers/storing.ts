import { bagKind, firstCarriedItem, stashBag, wBagCount } from './goods';
import { TASKS } from './tasks';
import { doorSpot, workHouse } from './worker';
import type { Worker, WorkerTask } from './worker-types';

/** Seconds of rest after a hunter has brought meat home. */
const HUNT_REST = 20;

/** Texts for what a worker carries, by kind of goods. */
const GOODS_TEXTS: Record<string, string> = {
  madeira: 'a madeira',
  pedra: 'a pedra',
  peixe: 'os peixes',
  minerio: 'os minérios',
};

TASKS.guardar = {
  onTheWayTexts: (_target, worker) => {
    const goods = GOODS_TEXTS[bagKind(firstCarriedItem(worker) ?? '')] ?? 'a carne e o couro';
    return [`Levando ${goods} para a casa`, 'Levando para casa'];
  },
  duration: () => 0.8,
  isPossible: (_target, worker) => wBagCount(worker) > 0,
  finishAction: (_target, worker) => {
    if (wBagCount(worker, 'carne') > 0) worker.restTime = HUNT_REST;
    stashBag(worker);
    return true;
  },
};

/** Returns the task of bringing goods home; null if there is no workers' house. */
export function findStoringTask({ name }: Worker): WorkerTask | null {
  const house = workHouse();
  if (!house) return null;
  const { x, z } = doorSpot(house);
  return { kind: 'guardar', target: `guardar:${name}`, x, z, arrivalDistance: 0.9 };
}
