import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { soundsFrom } from '../hearing';
import { countOf, itemOf } from '../items';
import { farmText } from '../news';
import type { Worker } from './helper';
import { JOB_INFO } from './jobs';

declare module '../items' {
  interface ItemDef {
    /** the kind of goods that it counts as when a worker carries it; its own key if absent */
    load?: 'madeira' | 'pedra' | 'peixe' | 'carne' | 'minerio';
  }
}

/** Number of items of each kind with which a worker goes home. The last action may add more than fit. */
const BAG_MAX: Record<string, number> = { madeira: 8, pedra: 6, peixe: 3, carne: 2, minerio: 3 };

/** Returns the kind of goods that an item counts as. */
export const bagKind = (k: string): string => itemOf(k)?.load ?? k;

/** Returns how many items a worker carries, of one kind or in total. */
export function wBagCount({ bag }: Worker, kind?: string): number {
  let n = 0;
  for (const k in bag) if (!kind || bagKind(k) === kind) n += bag[k] ?? 0;
  return n;
}

/** True if the worker carries enough to go home. */
export const wBagFull = (w: Worker) =>
  Object.keys(BAG_MAX).some((kind) => wBagCount(w, kind) >= (BAG_MAX[kind] as number));

/** True if the worker has to go home first: with a full load, or with goods that don't belong to the present job. */
export function mustStore(w: Worker): boolean {
  const all = wBagCount(w);
  const { goods } = JOB_INFO[w.job];
  return all > 0 && (!goods || wBagCount(w, goods) < all || wBagFull(w));
}

/** Adds n of an item to what the worker carries. */
export function load({ bag }: Worker, k: string, n: number): void {
  bag[k] = (bag[k] ?? 0) + n;
}

/** Returns the first item that the worker carries, if any. */
export function firstLoad({ bag }: Worker): string | undefined {
  for (const k in bag) if ((bag[k] ?? 0) > 0) return k;
  return undefined;
}

/** Moves everything that the worker carries into the farm's inventory. */
export function stashBag(w: Worker): void {
  const got: string[] = [];
  for (const [k, n] of Object.entries(w.bag)) {
    if (n <= 0) continue;
    give(k, n);
    got.push(`+${countOf(n, k)}`);
  }
  w.bag = {};
  if (!got.length) return;
  farmText(w.pos, 2.2, got.join(' · '), 'gold');
  soundsFrom(w.pos, 14, () => sfx.pickup());
}
