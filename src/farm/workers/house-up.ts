import { game } from '../../engine/core/game';
import { playerLevel } from '../../engine/world/land';
import { have } from '../bag';

/** The most seats that the workers' house can ever have: one for each level. */
export const TRAB_MAX = 6;

/** What the next level takes, by that level: materials and coins. Prices change after loading. */
export const HOUSE_UP: Record<number, Record<string, number>> = {
  2: { madeira: 180, pedra: 100, coins: 600 },
  3: { madeira: 260, pedra: 150, coins: 1200 },
  4: { madeira: 400, pedra: 250, ferro: 10, coins: 4000 },
  5: { madeira: 550, pedra: 350, ferro: 20, coins: 7000 },
  6: { madeira: 700, pedra: 450, ferro: 30, ouro: 5, coins: 12000 },
};

/** From this level on the house has an upper floor, for which the player needs a level of his own. */
const HOUSE_GRANDE = 4;
const HOUSE_GRANDE_LVL = 40;

export const houseUpLvl = (lvl: number) => (lvl >= HOUSE_GRANDE ? HOUSE_GRANDE_LVL : 0);
export const houseUpLocked = (lvl: number) => playerLevel() < houseUpLvl(lvl);

/** The materials of a row. */
export function houseUpCost({ coins, ...cost }: Record<string, number>): Record<string, number> {
  return cost;
}

/** Everything that a row asks for is there. */
export const houseUpOk = (row: Record<string, number>) =>
  game.coins >= (row.coins ?? 0) &&
  Object.entries(houseUpCost(row)).every(([k, n]) => have(k) >= n);
