import { Vector3 } from 'three';
import { type Line, offLine } from '../core/points';
import { MARKET } from './landmarks';

/** The dirt road from the first house door to the market. */
export const PATHS: readonly Line[] = [
  [-7, -4.5, -7, 3],
  [-7, 3, 0, 9],
  [0, 9, 0, 21],
];

/** Where many feet wear the grass off, beyond a metre's width: x, z and radius. House, well and fish stall bring theirs along. */
export const atDoor = new Vector3();
export const atWell = new Vector3();
export const atFish = new Vector3();
export const TRODDEN = [atDoor, atWell, atFish, new Vector3(MARKET.x, MARKET.z - 0.8, 1.5)];

/** Metres from a point to the nearest of the segments, at most 99. */
export function pathDist(x: number, z: number, segs: typeof PATHS): number {
  let least = 99;
  for (const line of segs) least = Math.min(least, offLine(x, z, ...line));
  return least;
}
