import { game } from '../../engine/core/game';
import { playerLevel } from '../../engine/world/land';
import { have } from '../bag';

/** Maximum number of workers on a farm: one for each level of their house. */
export const TRAB_MAX = 6;

/** Price of each level of the workers' house, in materials and coins. */
export const HOUSE_UP: Record<number, Record<string, number>> = {
  2: { madeira: 180, pedra: 100, coins: 600 },
  3: { madeira: 260, pedra: 150, coins: 1200 },
  4: { madeira: 400, pedra: 250, ferro: 10, coins: 4000 },
  5: { madeira: 550, pedra: 350, ferro: 20, coins: 7000 },
  6: { madeira: 700, pedra: 450, ferro: 30, ouro: 5, coins: 12000 },
};

/** Level from which the workers' house has an upper floor. */
const HOUSE_GRANDE = 4;
/** Level that the player needs for the upper floor. */
const HOUSE_GRANDE_LVL = 40;

/** Returns the level that the player needs to build a level of the workers' house; 0 if any is enough. */
export const houseUpLvl = (lvl: number) => (lvl >= HOUSE_GRANDE ? HOUSE_GRANDE_LVL : 0);
/** True if the player's level is too low for that level of the workers' house. */
export const houseUpLocked = (lvl: number) => playerLevel() < houseUpLvl(lvl);

/** Returns the materials of an upgrade's price (a row of `HOUSE_UP`), without the coins. */
export function houseUpCost({
  coins,
  ...materials
}: Record<string, number>): Record<string, number> {
  return materials;
}

/** True if the player can pay for an upgrade of the workers' house; `price` is a row of `HOUSE_UP`. */
export const houseUpOk = (price: Record<string, number>) =>
  game.coins >= (price.coins ?? 0) &&
  Object.entries(houseUpCost(price)).every(([item, count]) => have(item) >= count);
