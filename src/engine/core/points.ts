import { clamp } from './maths';

/** A position on the ground, in metres. */
export interface Pos {
  x: number;
  z: number;
}

/** A position in the world, in metres. */
export interface Point extends Pos {
  y: number;
}

/** Returns the point at height y above a position on the ground. */
export const pointAbove = ({ x, z }: Pos, y: number): Point => ({ x, y, z });

/** Returns the distance between two positions, in metres. */
export const distanceBetween = (a: Pos, b: Pos): number => Math.hypot(a.x - b.x, a.z - b.z);

/** True if two positions are less than `distance` metres apart. The first comparison saves most square roots. */
export const isNear = (a: Pos, x: number, z: number, distance: number) =>
  Math.abs(a.x - x) < distance && Math.hypot(a.x - x, a.z - z) < distance;

/**
 * Converts a point of an object to world coordinates. The object stands at the given position, turned by `yaw`
 * radians; the point is lx metres to the side of its centre and lz metres in front of it.
 */
export function localToWorld({ x, z }: Pos, yaw: number, lx: number, lz: number): Pos {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  return { x: x + lx * cos + lz * sin, z: z - lx * sin + lz * cos };
}

/** Returns the distance from a point to the line segment from a to b, in metres. */
export function distanceToSegment(x: number, z: number, ...[ax, az, bx, bz]: Segment): number {
  const dx = bx - ax;
  const dz = bz - az;
  const t = clamp(((x - ax) * dx + (z - az) * dz) / (dx * dx + dz * dz || 1), 0, 1);
  return Math.hypot(x - ax - dx * t, z - az - dz * t);
}
export type Segment = readonly [ax: number, az: number, bx: number, bz: number];

/** Returns the distance from a point to a path, in metres. The path is given by its points. */
export function distanceToPath(
  x: number,
  z: number,
  way: readonly (readonly [number, number])[],
): number {
  let least = Number.POSITIVE_INFINITY;
  let from = way[0];
  for (const to of way) {
    if (from) least = Math.min(least, distanceToSegment(x, z, ...from, ...to));
    from = to;
  }
  return least;
}
