import type { Pos } from '../../engine/core/points';

/** Listeners for presses on the world, in the order in which they are asked. */
const PLACES = ['fishing', 'placing', 'arrange'] as const;

/** Returns true if it has handled the press; `pt` is the point of the ground. */
type PressListener = (pt: Pos, e: PointerEvent) => boolean;

const chain = new Map<(typeof PLACES)[number], PressListener>();

/**
 * Adds a listener for presses on the world, by mouse or finger. It is asked before the game itself handles the press.
 */
export const listenPresses = (place: (typeof PLACES)[number], listener: PressListener) =>
  void chain.set(place, listener);

/** True if a listener has handled the press. */
export const pressTaken = (pt: Pos, e: PointerEvent) =>
  PLACES.some((place) => chain.get(place)?.(pt, e));
