import type { Pos } from '../../engine/core/points';

/** Who gets a press on the world first, down to what lies there. */
const PLACES = ['fishing', 'placing', 'arrange'] as const;

/** Answers true when the press was for it; `pt` is the point of the ground. */
type PressListener = (pt: Pos, e: PointerEvent) => boolean;

const chain = new Map<(typeof PLACES)[number], PressListener>();

/** Takes a press on the world, by mouse or finger, before the farmer goes to work. */
export const listenPresses = (place: (typeof PLACES)[number], listener: PressListener) =>
  void chain.set(place, listener);

export const pressTaken = (pt: Pos, e: PointerEvent) =>
  PLACES.some((place) => chain.get(place)?.(pt, e));
