import { smoothstep } from './maths';

/** Random numbers in [0, 1) for all rules of the game. Tests replace the generator. */
export const randomSource = { next: (): number => Math.random() };

/** Returns a random number in [min, max). */
export const randomBetween = (min: number, max: number) => min + (max - min) * randomSource.next();

/** Returns a random entry of a list. Pass a seeded generator if all devices must get the same one. */
export const pick = <T>(list: readonly T[], random = randomSource.next): T =>
  list[Math.floor(random() * list.length)] as T;

/**
 * Returns a seeded generator of random numbers in [0, 1). The farm's trees and rocks are placed with it, and saved
 * farms refer to them by their order. So a seed must always give the same numbers.
 */
export function mulberry32(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** Returns a number in [0, 1) that looks random, but is always the same for the same coordinates. */
function hash2(x: number, y: number): number {
  const scrambled = Math.sin(127.1 * x + 311.7 * y) * 43758.5453;
  return scrambled - Math.floor(scrambled);
}

/** Returns smooth noise: it interpolates between the values at whole coordinates. */
export function smoothNoise(
  valueAt: (x: number, y: number) => number,
  x: number,
  y: number,
): number {
  const column = Math.floor(x);
  const row = Math.floor(y);
  const xShare = smoothstep(x - column);
  const yShare = smoothstep(y - row);
  const corner00 = valueAt(column, row);
  const corner10 = valueAt(column + 1, row);
  const corner01 = valueAt(column, row + 1);
  const corner11 = valueAt(column + 1, row + 1);
  return (
    corner00 +
    (corner10 - corner00) * xShare +
    (corner01 - corner00) * yShare +
    (corner00 - corner10 - corner01 + corner11) * xShare * yShare
  );
}

/** Returns smooth noise in [0, 1) at a position of the world. Woods, meadows and hills follow it. */
export const noise2 = (x: number, y: number) => smoothNoise(hash2, x, y);
