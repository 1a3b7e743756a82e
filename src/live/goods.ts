import { playerLevel } from '../engine/world/land';
import { give } from '../farm/bag';
import { goodsText } from '../farm/items';
import { earn } from '../farm/money';

// Prizes: what they hold, how they are handed over, and how they are told.

/** Things and how many of each; "moedas" are coins. */
export type Goods = readonly (readonly [key: string, n: number])[];

/** Coins of a prize: they grow with the player's level, up to three times as many. */
export const coinsFor = (n: number) =>
  10 * Math.round((n * (1 + Math.min(2, (playerLevel() - 1) / 15))) / 10);

/** Hands a prize over; `why` is the reason under which its coins are counted. */
export function hand(goods: Goods, why: string): void {
  for (const [k, n] of goods) {
    if (k === 'moedas') earn(n, why);
    else give(k, n);
  }
}

/** The key of its picture, and of its name. */
export const goodIcon = (k: string) => (k === 'moedas' ? 'moeda' : k);

/** "800 moedas, 8 ferros e 2 ouros" */
export const prizeText = (goods: Goods) => goodsText(goods.map(([k, n]) => [goodIcon(k), n]));
