import type { Pos } from '../../engine/core/points';
import { randomSource } from '../../engine/core/random';

/**
 * How a haunt gets around an obstacle: it walks along the obstacle to one side for a moment, then to the other side for
 * longer, and so on.
 */
export interface Detour {
  /** side to which the haunt turns: 1 or -1 */
  side: number;
  /** seconds for which it still walks to that side */
  timeLeft: number;
  /** number of detours at this obstacle */
  count: number;
  /** seconds for which the haunt has hardly moved forward */
  blockedTime: number;
  /** seconds for which it has walked towards its goal without an obstacle */
  unblockedTime: number;
}

export const newDetour = (): Detour => ({
  side: randomSource.next() < 0.5 ? 1 : -1,
  timeLeft: 0,
  count: 0,
  blockedTime: 0,
  unblockedTime: 0,
});

/** Angle between a detour and the direction of the goal, in radians: almost a right angle, to walk along a wall. */
const DETOUR_ANGLE = 1.4;
/** Seconds without progress after which a detour begins. */
const BLOCKED_TIME = 0.4;
/** Duration of the first detour, in seconds. Each further detour is longer by the same time. */
const FIRST_DETOUR_TIME = 0.9;
/** Number of detours after which the next one is short again. */
const DETOURS_PER_CYCLE = 6;
/** Seconds of walking without an obstacle after which the last obstacle counts as passed. */
const MIN_UNBLOCKED_TIME = 3;

/** Returns the direction in which the haunt walks, in radians: that of its goal, or that of the detour. */
export const walkingDirection = ({ timeLeft, side }: Detour, goalDirection: number) =>
  timeLeft > 0 ? goalDirection + side * DETOUR_ANGLE : goalDirection;

/**
 * Updates the detour after a step. Without obstacles, the step would have led `stepLength` metres in `direction`.
 */
export function updateDetour(
  detour: Detour,
  previousPos: Pos,
  currentPos: Pos,
  direction: number,
  stepLength: number,
  dt: number,
): void {
  const progress =
    (currentPos.x - previousPos.x) * Math.sin(direction) +
    (currentPos.z - previousPos.z) * Math.cos(direction);
  const isTurnedAside = detour.timeLeft > 0;
  detour.timeLeft -= dt;
  if (progress > 0.3 * stepLength) {
    detour.blockedTime = 0;
    if (!isTurnedAside) detour.unblockedTime += dt;
    if (detour.unblockedTime > MIN_UNBLOCKED_TIME) detour.count = 0;
    return;
  }
  detour.unblockedTime = 0;
  detour.blockedTime += dt;
  if (detour.blockedTime < BLOCKED_TIME) return;
  detour.blockedTime = 0;
  detour.count = (detour.count % DETOURS_PER_CYCLE) + 1;
  detour.side = -detour.side;
  detour.timeLeft = FIRST_DETOUR_TIME * detour.count;
}
