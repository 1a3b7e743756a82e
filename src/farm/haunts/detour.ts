import type { Pos } from '../../engine/core/points';
import { randomSource } from '../../engine/core/random';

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

export const newDetour = (): Detour => ({
  side: randomSource.next() < 0.5 ? 1 : -1,
  t: 0,
  tries: 0,
  held: 0,
  free: 0,
});

/** Angle between a detour and the direction of the goal, in radians: almost along a wall. */
const DETOUR_ANGLE = 1.4;
/** Seconds without progress after which a detour begins. */
const BLOCKED_TIME = 0.4;
/** Duration of the first detour, in seconds. Each further one lasts that much longer. */
const FIRST_DETOUR_TIME = 0.9;
/** Number of detours after which the durations start again. */
const MAX_DETOURS = 6;
/** Seconds of free walking after which the obstacle counts as passed. */
const PASSED_TIME = 3;

/** Returns the direction in which the haunt walks. `straight` is the direction of its goal. */
export const heading = ({ t, side }: Detour, straight: number) =>
  t > 0 ? straight + side * DETOUR_ANGLE : straight;

/** Updates the detour after a step that was meant to lead `step` metres in this direction. */
export function updateDetour(
  detour: Detour,
  from: Pos,
  to: Pos,
  direction: number,
  step: number,
  dt: number,
): void {
  const progress = (to.x - from.x) * Math.sin(direction) + (to.z - from.z) * Math.cos(direction);
  const isTurnedAside = detour.t > 0;
  detour.t -= dt;
  if (progress > 0.3 * step) {
    detour.held = 0;
    if (!isTurnedAside) detour.free += dt;
    if (detour.free > PASSED_TIME) detour.tries = 0;
    return;
  }
  detour.free = 0;
  detour.held += dt;
  if (detour.held < BLOCKED_TIME) return;
  detour.held = 0;
  detour.tries = (detour.tries % MAX_DETOURS) + 1;
  detour.side = -detour.side;
  detour.t = FIRST_DETOUR_TIME * detour.tries;
}
