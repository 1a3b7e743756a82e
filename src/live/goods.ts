import { playerLevel } from '../engine/world/land';
import { give } from '../farm/bag';
import { goodsText } from '../farm/items';
import { earn } from '../farm/money';

// Prizes: their contents, how they are given to the player, and their texts.

/** Item keys with amounts; "moedas" are coins. */
export type Goods = readonly (readonly [key: string, n: number])[];

/** Returns the coins of a prize that gives `n` at level 1, and up to three times as many at higher levels. */
export const prizeCoins = (n: number) =>
  10 * Math.round((n * (1 + Math.min(2, (playerLevel() - 1) / 15))) / 10);

/** Gives a prize to the player. Its coins are counted as income of the kind `why`. */
export function givePrize(goods: Goods, why: string): void {
  for (const [k, n] of goods) {
    if (k === 'moedas') earn(n, why);
    else give(k, n);
  }
}

/** Returns the key of an item's icon, which is also the key of its name. */
export const itemIcon = (k: string) => (k === 'moedas' ? 'moeda' : k);

/** Returns a prize as text: "800 moedas, 8 ferros e 2 ouros". */
export const prizeText = (goods: Goods) => goodsText(goods.map(([k, n]) => [itemIcon(k), n]));
