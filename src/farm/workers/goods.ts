import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { itemCountText, itemDefOf } from '../items';
import { floatTextOnFarm } from '../news';
import { playSoundsAt } from '../spatial-sound';
import { JOB_INFO } from './jobs';
import type { Worker } from './worker-types';

declare module '../items' {
  interface ItemDef {
    /** the kind of goods that it counts as when a worker carries it; its own key if absent */
    goodsKind?: 'madeira' | 'pedra' | 'peixe' | 'carne' | 'minerio';
  }
}

/**
 * Number of items of each kind that a worker collects before going home. It can be exceeded, because one action may
 * give several items.
 */
const BAG_MAX: Record<string, number> = { madeira: 8, pedra: 6, peixe: 3, carne: 2, minerio: 3 };

/** Returns the kind of goods that an item counts as when a worker carries it: leather counts as meat ("carne"). */
export const bagKind = (item: string): string => itemDefOf(item)?.goodsKind ?? item;

/** Returns how many items a worker carries, of one kind or in total. */
export function wBagCount({ bag }: Worker, goodsKind?: string): number {
  let count = 0;
  for (const item in bag) if (!goodsKind || bagKind(item) === goodsKind) count += bag[item] ?? 0;
  return count;
}

/** True if the worker carries enough to go home. */
export const wBagFull = (worker: Worker) =>
  Object.keys(BAG_MAX).some(
    (goodsKind) => wBagCount(worker, goodsKind) >= (BAG_MAX[goodsKind] as number),
  );

/**
 * True if the worker has to go home before the next task: with a full load, or with goods that don't belong to the
 * present job.
 */
export function shouldGoHome(worker: Worker): boolean {
  const itemCount = wBagCount(worker);
  const { goodsKind } = JOB_INFO[worker.job];
  return (
    itemCount > 0 && (!goodsKind || wBagCount(worker, goodsKind) < itemCount || wBagFull(worker))
  );
}

/** Adds an item to what the worker carries. */
export function addToWorkerBag({ bag }: Worker, item: string, amount: number): void {
  bag[item] = (bag[item] ?? 0) + amount;
}

/** Returns the first item that the worker carries, if any. */
export function firstCarriedItem({ bag }: Worker): string | undefined {
  for (const item in bag) if ((bag[item] ?? 0) > 0) return item;
  return undefined;
}

/** Moves everything that the worker carries into the farm's inventory. */
export function stashBag(worker: Worker): void {
  const texts: string[] = [];
  for (const [item, amount] of Object.entries(worker.bag)) {
    if (amount <= 0) continue;
    give(item, amount);
    texts.push(`+${itemCountText(amount, item)}`);
  }
  worker.bag = {};
  if (!texts.length) return;
  floatTextOnFarm(worker.pos, 2.2, texts.join(' · '), 'gold');
  playSoundsAt(worker.pos, 14, () => sfx.pickup());
}
