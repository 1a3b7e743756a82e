import { smoothstep } from './maths';

/** Random numbers in [0, 1) for all rules of the game. Tests replace the generator. */
export const randomSource = { next: (): number => Math.random() };

/** Returns a random number in [a, b). */
export const randomBetween = (a: number, b: number) => a + (b - a) * randomSource.next();

/** Returns a random entry of a list. Pass a seeded generator if all devices must get the same one. */
export const pick = <T>(list: readonly T[], random = randomSource.next): T =>
  list[Math.floor(random() * list.length)] as T;

/**
 * Returns a seeded random generator of numbers in [0, 1). Saved farms identify trees and rocks by the order in which
 * it placed them, so its sequence must never change.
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

/** Returns a hash of two coordinates, in [0, 1). */
function hash2(x: number, y: number): number {
  const s = Math.sin(127.1 * x + 311.7 * y) * 43758.5453;
  return s - Math.floor(s);
}

/** Returns smooth noise: it interpolates between the values at whole coordinates. */
export function smoothNoise(value: (x: number, y: number) => number, x: number, y: number): number {
  const xi = Math.floor(x);
  const yi = Math.floor(y);
  const u = smoothstep(x - xi);
  const v = smoothstep(y - yi);
  const a = value(xi, yi);
  const b = value(xi + 1, yi);
  const c = value(xi, yi + 1);
  const d = value(xi + 1, yi + 1);
  return a + (b - a) * u + (c - a) * v + (a - b - c + d) * u * v;
}

/** Returns the world's smooth noise at a position, in [0, 1). */
export const noise2 = (x: number, y: number) => smoothNoise(hash2, x, y);
