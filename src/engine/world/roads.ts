import { Vector3 } from 'three';
import { distanceToSegment, type Segment } from '../core/points';
import { MARKET } from './landmarks';

/** Sections of the dirt road, from where the house's door is on a new farm to the market. */
export const PATHS: readonly Segment[] = [
  [-7, -4.5, -7, 3],
  [-7, 3, 0, 9],
  [0, 9, 0, 21],
];

/**
 * Circles where no grass grows, in addition to the road. Each vector contains x, z, and the radius minus one metre: the
 * ground's shader adds that metre, which is half the road's width. The modules of house, well and fish stall set their
 * circles when they place the building.
 */
export const doorCircle = new Vector3();
export const wellCircle = new Vector3();
export const fishStallCircle = new Vector3();
export const GRASSLESS_CIRCLES = [
  doorCircle,
  wellCircle,
  fishStallCircle,
  new Vector3(MARKET.x, MARKET.z - 0.8, 1.5),
];

/** Returns the distance in metres from a point to the nearest section of a road, at most 99. */
export function pathDist(x: number, z: number, segments: typeof PATHS): number {
  let shortestDistance = 99;
  for (const segment of segments)
    shortestDistance = Math.min(shortestDistance, distanceToSegment(x, z, ...segment));
  return shortestDistance;
}
