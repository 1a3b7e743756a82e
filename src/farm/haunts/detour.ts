import type { Pos } from '../../engine/core/points';
import { chance } from '../../engine/core/random';

/** How a haunt gets around an obstacle: it walks along it to one side, then farther to the other side. */
export interface Detour {
  /** side of the detour: 1 or -1 */
  side: number;
  /** seconds that are left of the detour */
  t: number;
  /** number of detours at this obstacle */
  tries: number;
  /** seconds without progress */
  held: number;
  /** seconds of walking without an obstacle */
  free: number;
}

export const noDetour = (): Detour => ({
  side: chance.next() < 0.5 ? 1 : -1,
  t: 0,
  tries: 0,
  held: 0,
  free: 0,
});

/** Angle between a detour and the direction of the goal, in radians: almost along a wall. */
const ASIDE = 1.4;
/** Seconds without progress after which a detour begins. */
const PUSHES = 0.4;
/** Duration of the first detour, in seconds. Each further one lasts that much longer. */
const FIRST = 0.9;
/** Number of detours after which the durations start again. */
const MOST = 6;
/** Seconds of free walking after which the obstacle counts as passed. */
const BEHIND = 3;

/** Returns the direction in which the haunt walks. `straight` is the direction of its goal. */
export const heading = ({ t, side }: Detour, straight: number) =>
  t > 0 ? straight + side * ASIDE : straight;

/** Updates the detour after a step that was meant to lead `step` metres in this direction. */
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
