import type { Pos } from '../../engine/core/points';
import { chance } from '../../engine/core/random';

/** How a haunt gets round what stands in its way: aside along it, then farther to the other side. */
export interface Detour {
  /** 1 or -1, and the seconds for which it still goes that way */
  side: number;
  t: number;
  /** how often it has turned aside here */
  tries: number;
  /** seconds without coming on, and seconds of walking freely */
  held: number;
  free: number;
}

export const noDetour = (): Detour => ({
  side: chance.next() < 0.5 ? 1 : -1,
  t: 0,
  tries: 0,
  held: 0,
  free: 0,
});

/** How far it turns from its goal, in radians: almost along a wall. */
const ASIDE = 1.4;
/** Seconds for which it pushes against a thing, and the first time that it goes aside. */
const PUSHES = 0.4;
const FIRST = 0.9;
const MOST = 6;
/** After so many seconds a thing lies behind it. */
const BEHIND = 3;

/** The direction in which it goes when its goal lies in another. */
export const heading = ({ t, side }: Detour, straight: number) =>
  t > 0 ? straight + side * ASIDE : straight;

/** Looks at a step of so many metres in a direction, which has led from one point to another. */
export function feel(d: Detour, from: Pos, to: Pos, way: number, step: number, dt: number): void {
  const got = (to.x - from.x) * Math.sin(way) + (to.z - from.z) * Math.cos(way);
  const aside = d.t > 0;
  d.t -= dt;
  if (got > 0.3 * step) {
    d.held = 0;
    if (!aside) d.free += dt;
    if (d.free > BEHIND) d.tries = 0;
    return;
  }
  d.free = 0;
  d.held += dt;
  if (d.held < PUSHES) return;
  d.held = 0;
  d.tries = (d.tries % MOST) + 1;
  d.side = -d.side;
  d.t = FIRST * d.tries;
}
