/** Where all chance of the rules comes from; a test puts a generator of its own here. */
export const chance = { next: (): number => Math.random() };

/** A uniform draw in [a, b). */
export const between = (a: number, b: number) => a + (b - a) * chance.next();

/**
 * A seeded generator of numbers in [0, 1). Saved trees and rocks are known by the order
 * in which it made them, so its sequence may never change.
 */
export function mulberry32(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t = (t + Math.imul(t ^ (t >>> 7), t | 61)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

/** A hash of two coordinates, in [0, 1). */
export function hash2(x: number, y: number): number {
  const s = Math.sin(127.1 * x + 311.7 * y) * 43758.5453;
  return s - Math.floor(s);
}

/** Smooth value noise in [0, 1). */
export function noise2(x: number, y: number): number {
  const xi = Math.floor(x);
  const yi = Math.floor(y);
  const xf = x - xi;
  const yf = y - yi;
  const u = xf * xf * (3 - 2 * xf);
  const v = yf * yf * (3 - 2 * yf);
  const a = hash2(xi, yi);
  const b = hash2(xi + 1, yi);
  const c = hash2(xi, yi + 1);
  const d = hash2(xi + 1, yi + 1);
  return a + (b - a) * u + (c - a) * v + (a - b - c + d) * u * v;
}
