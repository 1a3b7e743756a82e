import { playerLevel } from '../engine/world/land';
import { give } from '../farm/bag';
import { goodsText } from '../farm/items';
import { earn, type MoneyReason } from '../farm/money';

// Prizes: their contents, how they are given to the player, and their texts.

/** Item keys with amounts; "moedas" are coins. */
export type Prize = readonly (readonly [item: string, count: number])[];

/** Returns the coins of a prize: `baseCoins` at level 1, and up to three times as many at higher levels. */
export const prizeCoins = (baseCoins: number) =>
  10 * Math.round((baseCoins * (1 + Math.min(2, (playerLevel() - 1) / 15))) / 10);

/** Gives a prize to the player. `reason` is for its coins. */
export function givePrize(prize: Prize, reason: MoneyReason): void {
  for (const [item, count] of prize) {
    if (item === 'moedas') earn(count, reason);
    else give(item, count);
  }
}

/** Returns the key by which an item's icon and name are found. */
export const itemKeyForDisplay = (item: string) => (item === 'moedas' ? 'moeda' : item);

/** Returns a prize as text: "800 moedas, 8 ferros e 2 ouros". */
export const prizeText = (prize: Prize) =>
  goodsText(prize.map(([item, count]) => [itemKeyForDisplay(item), count]));
