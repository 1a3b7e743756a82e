import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { damageHaunt } from '../../farm/haunts/defeat';
import { isAlive, pushHaunt, type Slime, slimes } from '../../farm/haunts/haunt';
import { floatTextOnFarm } from '../../farm/news';

/** A guard dog or a watchman: both fight the haunts that attack the farm at night. */
export interface Fighter {
  pos: Pos;
  /** haunts that the fighter couldn't reach, with the `game.time` until which they are ignored */
  ignoredTargets: Pick<Map<unknown, number>, 'get'>;
}

/** True if the haunt is still on the farm and can be fought. */
export const caoVivo = (haunt: Slime) => isAlive(haunt) && haunt.hp > 0 && slimes.includes(haunt);

/**
 * Returns the haunt that a dog or watchman should fight, or null: the one with the lowest `cost`, for example its
 * distance. Skips haunts that the fighter couldn't reach, and those whose cost is Infinity.
 */
export function findHauntToFight(
  { ignoredTargets }: Fighter,
  cost: (haunt: Slime) => number,
): Slime | null {
  let hauntToFight: Slime | null = null;
  let lowestCost = Infinity;
  for (const haunt of slimes) {
    if (!isAlive(haunt) || haunt.hp <= 0 || (ignoredTargets.get(haunt) ?? 0) > game.time) continue;
    const hauntCost = cost(haunt);
    if (hauntCost >= lowestCost) continue;
    hauntToFight = haunt;
    lowestCost = hauntCost;
  }
  return hauntToFight;
}

/** Hits a haunt from a point: reduces its health and pushes it away. Returns true if that defeated the haunt. */
export function hitHaunt(haunt: Slime, from: Pos, damage: number, pushSpeed: number): boolean {
  const { scale } = haunt.def;
  haunt.windupTime = 0;
  pushHaunt(haunt, from, pushSpeed / Math.max(1, scale));
  floatTextOnFarm(haunt.pos, 1.5 * scale, `-${damage}`, 'hurt', 0.9);
  return damageHaunt(haunt, damage);
}
