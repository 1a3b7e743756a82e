export const clamp = (value: number, min: number, max: number) =>
  Math.max(min, Math.min(value, max));

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t;

/** Rounds to two decimals, for numbers that are saved or sent. */
export const roundTo2Decimals = (number: number) => Math.round(100 * number) / 100;

/**
 * Returns the `t` for a `lerp` that moves a value towards its target in each frame. With it, the value moves equally
 * fast at any frame rate. The higher `rate` is, the faster it moves.
 */
export const damp = (rate: number, dt: number) => 1 - Math.exp(-rate * dt);

export const easeOut = (t: number) => 1 - (1 - t) ** 3;

export const easeInOut = (t: number) => (t < 0.5 ? 4 * t ** 3 : 1 - (-2 * t + 2) ** 3 / 2);

/** Eases in and out more gently than `easeInOut`, for t from 0 to 1. */
export const smoothstep = (t: number) => t * t * (3 - 2 * t);

/** Returns the shortest turn from angle a to angle b, with its sign, in (-π, π]. */
export const angDiff = (a: number, b: number) => Math.atan2(Math.sin(b - a), Math.cos(b - a));

export const lerpAngle = (a: number, b: number, t: number) => a + angDiff(a, b) * t;

/** Returns the nearest thing that is less than `maxDistance` away, or null. Of equally near ones, the first wins. */
export function nearest<T>(
  things: readonly T[],
  distanceTo: (thing: T) => number,
  maxDistance = Infinity,
): T | null {
  let found: T | null = null;
  let shortest = maxDistance;
  for (const thing of things) {
    const distance = distanceTo(thing);
    if (distance >= shortest) continue;
    shortest = distance;
    found = thing;
  }
  return found;
}
