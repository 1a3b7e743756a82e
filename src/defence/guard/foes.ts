import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { slimeDefeated } from '../../farm/haunts/defeat';
import { isAlive, type Slime, slimes } from '../../farm/haunts/haunt';
import { showFarmText } from '../../farm/news';

/** Somebody who fights haunts: a dog or a watchman. */
export interface Fighter {
  pos: Pos;
  /** haunts that the fighter couldn't reach, with the `game.time` until which they are ignored */
  skip: Pick<Map<unknown, number>, 'get'>;
}

/** True if the haunt is still on the farm and can be fought. */
export const caoVivo = (haunt: Slime) => isAlive(haunt) && haunt.hp > 0 && slimes.includes(haunt);

/** Returns the haunt with the lowest cost, or null. Infinity excludes a haunt. */
export function findBestHaunt({ skip }: Fighter, cost: (haunt: Slime) => number): Slime | null {
  let found: Slime | null = null;
  let least = Infinity;
  for (const haunt of slimes) {
    if (!isAlive(haunt) || haunt.hp <= 0 || (skip.get(haunt) ?? 0) > game.time) continue;
    const hauntCost = cost(haunt);
    if (hauntCost >= least) continue;
    found = haunt;
    least = hauntCost;
  }
  return found;
}

/** Hits a haunt from a point: takes `dmg` health and pushes it away at `push` m/s. Returns true if that defeated it. */
export function hitHaunt(haunt: Slime, from: Pos, dmg: number, push: number): boolean {
  const { pos, kb, K } = haunt;
  const distance = Math.hypot(pos.x - from.x, pos.z - from.z) || 1;
  const speed = push / Math.max(1, K.scale) / distance;
  haunt.hp -= dmg;
  haunt.flash = 0.12;
  haunt.wind = 0;
  kb.x = (pos.x - from.x) * speed;
  kb.z = (pos.z - from.z) * speed;
  showFarmText(pos, 1.5 * K.scale, `-${dmg}`, 'hurt', 0.9);
  if (haunt.hp > 0 || !isAlive(haunt)) return false;
  slimeDefeated(haunt);
  return true;
}
