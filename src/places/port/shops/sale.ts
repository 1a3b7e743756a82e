import { sfx } from '../../../engine/sound/sfx';
import { have, take } from '../../../farm/bag';
import { orderReserve } from '../../../shell/market/trade';

// Functions for selling items, shared by all shops away from the farm.

/** Items that are sold together, with their numbers. */
export type Sale = readonly (readonly [item: string, count: number])[];

/**
 * Returns how many of each item to sell. What the player needs for orders and missions isn't sold. If the shop buys
 * fewer items than the player has, the first ones in `goods` are sold first.
 */
export function planSale(
  goods: readonly string[],
  remainingDemand: number,
): [item: string, count: number][] {
  let remaining = remainingDemand;
  return goods.flatMap((item) => {
    const count = Math.max(0, Math.min(have(item) - orderReserve(item), remaining));
    remaining -= count;
    return count ? [[item, count]] : [];
  });
}

export const saleValue = (sale: Sale, price: (item: string) => number) =>
  sale.reduce((sum, [item, count]) => sum + count * price(item), 0);

/** Takes the sold items out of the backpack and returns how many they were. */
export function takeSoldItems(sale: Sale): number {
  let count = 0;
  for (const [item, itemCount] of sale) {
    take(item, itemCount);
    count += itemCount;
  }
  sfx.coin();
  return count;
}
