import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { slimeDefeated } from '../../farm/haunts/defeat';
import { alive, type Slime, slimes } from '../../farm/haunts/haunt';
import { farmText } from '../../farm/news';

/** Somebody who fights haunts: a dog or a watchman. */
export interface Fighter {
  pos: Pos;
  /** haunts that the fighter couldn't reach, with the `game.time` until which they are ignored */
  skip: Pick<Map<unknown, number>, 'get'>;
}

/** True if the haunt is still on the farm and can be fought. */
export const caoVivo = (s: Slime) => alive(s) && s.hp > 0 && slimes.includes(s);

/** Returns the haunt with the lowest cost, or null. Infinity excludes a haunt. */
export function bestFoe({ skip }: Fighter, cost: (s: Slime) => number): Slime | null {
  let found: Slime | null = null;
  let least = Infinity;
  for (const s of slimes) {
    if (!alive(s) || s.hp <= 0 || (skip.get(s) ?? 0) > game.time) continue;
    const c = cost(s);
    if (c >= least) continue;
    found = s;
    least = c;
  }
  return found;
}

/** Hits a haunt from a point: takes `dmg` health and pushes it away at `push` m/s. Returns true if that defeated it. */
export function strikeFoe(s: Slime, from: Pos, dmg: number, push: number): boolean {
  const { pos, kb, K } = s;
  const far = Math.hypot(pos.x - from.x, pos.z - from.z) || 1;
  const speed = push / Math.max(1, K.scale) / far;
  s.hp -= dmg;
  s.flash = 0.12;
  s.wind = 0;
  kb.x = (pos.x - from.x) * speed;
  kb.z = (pos.z - from.z) * speed;
  farmText(pos, 1.5 * K.scale, `-${dmg}`, 'hurt', 0.9);
  if (s.hp > 0 || !alive(s)) return false;
  slimeDefeated(s);
  return true;
}
