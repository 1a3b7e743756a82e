import { Vector3 } from 'three';
import { distanceToSegment, type Segment } from '../core/points';
import { MARKET } from './landmarks';

/** Sections of the dirt road, from the door of the first house to the market. */
export const PATHS: readonly Segment[] = [
  [-7, -4.5, -7, 3],
  [-7, 3, 0, 9],
  [0, 9, 0, 21],
];

/**
 * Round places without grass, apart from the road: x, z, and their radius less one metre. House, well and fish stall
 * keep theirs up to date.
 */
export const atDoor = new Vector3();
export const atWell = new Vector3();
export const atFish = new Vector3();
export const BARE_PLACES = [atDoor, atWell, atFish, new Vector3(MARKET.x, MARKET.z - 0.8, 1.5)];

/** Distance in metres from a point to the nearest of the sections, at most 99. */
export function pathDist(x: number, z: number, segs: typeof PATHS): number {
  let least = 99;
  for (const line of segs) least = Math.min(least, distanceToSegment(x, z, ...line));
  return least;
}
