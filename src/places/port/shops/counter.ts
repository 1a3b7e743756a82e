import { sfx } from '../../../engine/sound/sfx';
import { have, take } from '../../../farm/bag';
import { orderReserve } from '../../../shell/market/trade';

// Shared by all shops away from the farm.

/** Items that are sold together, with their numbers. */
export type Sale = readonly (readonly [k: string, n: number])[];

/**
 * Returns how many of these items to sell, in their order: no more than the shop still takes, and without those that
 * orders and missions need.
 */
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

/** Takes the sold items out of the backpack and returns how many they were. */
export function handOver(sale: Sale): number {
  let count = 0;
  for (const [k, n] of sale) {
    take(k, n);
    count += n;
  }
  sfx.coin();
  return count;
}
