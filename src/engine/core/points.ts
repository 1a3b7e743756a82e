import { clamp } from './maths';

/** A place on the ground, in metres. */
export interface Pos {
  x: number;
  z: number;
}

/** A point of the world. */
export interface Point extends Pos {
  y: number;
}

/** The point y metres over a place on the ground. */
export const over = ({ x, z }: Pos, y: number): Point => ({ x, y, z });

/** Metres between two places. */
export const apart = (a: Pos, b: Pos): number => Math.hypot(a.x - b.x, a.z - b.z);

/** Less than `within` metres apart. The first test spares most of the roots. */
export const near = (a: Pos, x: number, z: number, within: number) =>
  Math.abs(a.x - x) < within && Math.hypot(a.x - x, a.z - z) < within;

/** A point of something that stands there, turned by `yaw` radians: lx metres aside of its middle, lz before it. */
export function pointOf({ x, z }: Pos, yaw: number, lx: number, lz: number): Pos {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  return { x: x + lx * cos + lz * sin, z: z - lx * sin + lz * cos };
}

/** How far a point is from the line between a and b, in metres. */
export function offLine(x: number, z: number, ...[ax, az, bx, bz]: Line): number {
  const dx = bx - ax;
  const dz = bz - az;
  const t = clamp(((x - ax) * dx + (z - az) * dz) / (dx * dx + dz * dz || 1), 0, 1);
  return Math.hypot(x - ax - dx * t, z - az - dz * t);
}
export type Line = readonly [ax: number, az: number, bx: number, bz: number];

/** How far a point is from a way that leads from each of its points to the next. */
export function offWay(x: number, z: number, way: readonly (readonly [number, number])[]): number {
  let least = Number.POSITIVE_INFINITY;
  let from = way[0];
  for (const to of way) {
    if (from) least = Math.min(least, offLine(x, z, ...from, ...to));
    from = to;
  }
  return least;
}
