import { clamp } from './maths';

/** A position on the ground, in metres. */
export interface Pos {
  x: number;
  z: number;
}

/** A position in the world, in metres. */
export interface Point3D extends Pos {
  y: number;
}

/** Returns the point at height y above a position on the ground. */
export const pointAbove = ({ x, z }: Pos, y: number): Point3D => ({ x, y, z });

/** Returns the distance between two positions, in metres. */
export const distanceBetween = (a: Pos, b: Pos): number => Math.hypot(a.x - b.x, a.z - b.z);

/** True if two positions are less than `maxDistance` metres apart. The first comparison saves most square roots. */
export const isNear = (pos: Pos, x: number, z: number, maxDistance: number) =>
  Math.abs(pos.x - x) < maxDistance && Math.hypot(pos.x - x, pos.z - z) < maxDistance;

/**
 * Converts a point of an object to world coordinates. The object is at the given position, turned by `yaw` radians.
 * The point is `forwards` metres in front of the object's centre and `sideways` metres to the object's left.
 */
export function localToWorld({ x, z }: Pos, yaw: number, sideways: number, forwards: number): Pos {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  return { x: x + sideways * cos + forwards * sin, z: z - sideways * sin + forwards * cos };
}

/** Returns the distance from a point to a line segment, in metres. */
export function distanceToSegment(
  x: number,
  z: number,
  ...[startX, startZ, endX, endZ]: Segment
): number {
  const dx = endX - startX;
  const dz = endZ - startZ;
  const share = clamp(((x - startX) * dx + (z - startZ) * dz) / (dx * dx + dz * dz || 1), 0, 1);
  return Math.hypot(x - startX - dx * share, z - startZ - dz * share);
}
export type Segment = readonly [startX: number, startZ: number, endX: number, endZ: number];

/** Returns the distance from a point to a path, in metres. The path is given by its points. */
export function distanceToPath(
  x: number,
  z: number,
  path: readonly (readonly [number, number])[],
): number {
  let shortest = Number.POSITIVE_INFINITY;
  let previousPoint = path[0];
  for (const point of path) {
    if (previousPoint)
      shortest = Math.min(shortest, distanceToSegment(x, z, ...previousPoint, ...point));
    previousPoint = point;
  }
  return shortest;
}
