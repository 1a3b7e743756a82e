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
export function planSale(goods: readonly string[], takes: number): [k: string, n: number][] {
  let left = takes;
  return goods.flatMap((item) => {
    const n = Math.max(0, Math.min(have(item) - orderReserve(item), left));
    left -= n;
    return n ? [[item, n]] : [];
  });
}

export const saleValue = (sale: Sale, price: (item: string) => number) =>
  sale.reduce((sum, [item, n]) => sum + n * price(item), 0);

/** Takes the sold items out of the backpack and returns how many they were. */
export function takeSoldItems(sale: Sale): number {
  let count = 0;
  for (const [item, n] of sale) {
    take(item, n);
    count += n;
  }
  sfx.coin();
  return count;
}
