import { bagKind, firstLoad, stashBag, wBagCount } from './goods';
import type { Worker, WorkerTask } from './helper';
import { TASKS } from './tasks';
import { doorOf, workHouse } from './worker';

/** Seconds of rest after a hunter has brought meat home. */
const HUNT_REST = 20;

/** Texts for what a worker carries, by kind of goods. */
const CARRIED: Record<string, string> = {
  madeira: 'a madeira',
  pedra: 'a pedra',
  peixe: 'os peixes',
  minerio: 'os minérios',
};

TASKS.guardar = {
  going: (_ref, w) => {
    const what = CARRIED[bagKind(firstLoad(w) ?? '')] ?? 'a carne e o couro';
    return [`Levando ${what} para a casa`, 'Levando para casa'];
  },
  time: () => 0.8,
  valid: (_ref, w) => wBagCount(w) > 0,
  work: (_ref, w) => {
    if (wBagCount(w, 'carne') > 0) w.rest = HUNT_REST;
    stashBag(w);
    return true;
  },
};

/** Returns the task of bringing goods home; null if there is no workers' house. */
export function storeTask({ name }: Worker): WorkerTask | null {
  const house = workHouse();
  if (!house) return null;
  const { x, z } = doorOf(house);
  return { kind: 'guardar', ref: `guardar:${name}`, x, z, arrive: 0.9 };
}
