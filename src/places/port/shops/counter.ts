import { sfx } from '../../../engine/sound/sfx';
import { have, take } from '../../../farm/bag';
import { orderReserve } from '../../../shell/market/trade';

// What all shops away from the farm do alike.

/** What is sold at once: items, and how many of each. */
export type Sale = readonly (readonly [k: string, n: number])[];

/** Of these goods, in their order, as much as a shop still takes and nobody else waits for. */
export function fillSale(goods: readonly string[], takes: number): [k: string, n: number][] {
  let left = takes;
  return goods.flatMap((k) => {
    const n = Math.max(0, Math.min(have(k) - orderReserve(k), left));
    left -= n;
    return n ? [[k, n]] : [];
  });
}

export const worthOf = (sale: Sale, price: (k: string) => number) =>
  sale.reduce((sum, [k, n]) => sum + n * price(k), 0);

/** Takes the goods out of the backpack; returns how many they were. */
export function handOver(sale: Sale): number {
  let count = 0;
  for (const [k, n] of sale) {
    take(k, n);
    count += n;
  }
  sfx.coin();
  return count;
}
