import { bagKind, firstCarriedItem, stashBag, wBagCount } from './goods';
import type { Worker, WorkerTask } from './helper';
import { TASKS } from './tasks';
import { doorSpot, workHouse } from './worker';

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
  going: (_ref, worker) => {
    const goods = GOODS_TEXTS[bagKind(firstCarriedItem(worker) ?? '')] ?? 'a carne e o couro';
    return [`Levando ${goods} para a casa`, 'Levando para casa'];
  },
  time: () => 0.8,
  valid: (_ref, worker) => wBagCount(worker) > 0,
  work: (_ref, worker) => {
    if (wBagCount(worker, 'carne') > 0) worker.rest = HUNT_REST;
    stashBag(worker);
    return true;
  },
};

/** Returns the task of bringing goods home; null if there is no workers' house. */
export function storeTask({ name }: Worker): WorkerTask | null {
  const house = workHouse();
  if (!house) return null;
  const { x, z } = doorSpot(house);
  return { kind: 'guardar', ref: `guardar:${name}`, x, z, arrive: 0.9 };
}
