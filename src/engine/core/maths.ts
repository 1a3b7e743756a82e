export const clamp = (v: number, a: number, b: number) => Math.max(a, Math.min(v, b));

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t;

/** To two decimals, as what is stored or sent is written. */
export const round2 = (n: number) => Math.round(100 * n) / 100;

/** The share of the way to a goal that this frame covers, whatever the frame rate. */
export const damp = (k: number, dt: number) => 1 - Math.exp(-k * dt);

export const easeOut = (t: number) => 1 - (1 - t) ** 3;

export const easeInOut = (t: number) => (t < 0.5 ? 4 * t ** 3 : 1 - (-2 * t + 2) ** 3 / 2);

/** From 0 to 1 with a soft start and a soft end, for t between them. */
export const smoothstep = (t: number) => t * t * (3 - 2 * t);

/** The signed shortest turn from a to b, in (-π, π]. */
export const angDiff = (a: number, b: number) => Math.atan2(Math.sin(b - a), Math.cos(b - a));

export const lerpAngle = (a: number, b: number, t: number) => a + angDiff(a, b) * t;

/** Of all things the one with the least distance below `most`, the first of equals; or none. */
export function nearest<T>(
  things: readonly T[],
  distance: (thing: T) => number,
  most = Infinity,
): T | null {
  let found: T | null = null;
  let best = most;
  for (const thing of things) {
    const d = distance(thing);
    if (d >= best) continue;
    best = d;
    found = thing;
  }
  return found;
}
