import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { slimeDefeated } from '../../farm/haunts/defeat';
import { alive, type Slime, slimes } from '../../farm/haunts/haunt';
import { farmText } from '../../farm/news';

/** Who fights haunts, and gives up for a while on those that he can't reach. */
export interface Fighter {
  pos: Pos;
  /** haunts that he leaves alone until `game.time` has passed the value */
  skip: Pick<Map<unknown, number>, 'get'>;
}

/** It still fights, and is still about. */
export const caoVivo = (s: Slime) => alive(s) && s.hp > 0 && slimes.includes(s);

/** The haunt that costs a fighter least, the first of equals; what is without end is none. */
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

/** A blow from a point: takes so much of a haunt and throws it back, in m/s. True if that was its end. */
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
