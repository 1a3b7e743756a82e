import { localToWorld, type Pos } from '../../engine/core/points';
import type { Rect } from '../../engine/world/land';
import type { Placed } from '../../engine/world/landmarks';
import type { Box, Obstacle, SolidFlags } from '../../engine/world/solid';

/** Returns the square with its centre at (x, z) that reaches `r` metres to each side. */
export const around = (x: number, z: number, r: number): Rect => ({
  x0: x - r,
  x1: x + r,
  z0: z - r,
  z1: z + r,
});

/** True if a point is inside a rectangle, or less than `m` metres outside it. */
export const containsPoint = ({ x0, x1, z0, z1 }: Rect, { x, z }: Pos, m: number) =>
  x > x0 - m && x < x1 + m && z > z0 - m && z < z1 + m;

/** Returns the smallest rectangle around an obstacle. */
export const boundsOf = (o: Obstacle): Rect => ('rect' in o ? o : around(o.x, o.z, o.r));

/** Converts a point relative to a placed thing to world coordinates. */
export const l2w = (at: Placed, lx: number, lz: number): Pos =>
  localToWorld(at, (at.rot * Math.PI) / 2, lx, lz);

/** Converts a point in world coordinates to one relative to a placed thing. */
export function w2l(at: Placed, x: number, z: number): Pos {
  const turn = (at.rot * Math.PI) / 2;
  const sin = Math.sin(turn);
  const cos = Math.cos(turn);
  const dx = x - at.x;
  const dz = z - at.z;
  return { x: dx * cos - dz * sin, z: dx * sin + dz * cos };
}

/** Converts a rectangle relative to a placed thing to a collider in world coordinates. */
export function rectL2W(at: Placed, { x0, x1, z0, z1 }: Rect, flags: SolidFlags = {}): Box {
  const a = l2w(at, x0, z0);
  const b = l2w(at, x1, z1);
  return {
    rect: true,
    x0: Math.min(a.x, b.x),
    x1: Math.max(a.x, b.x),
    z0: Math.min(a.z, b.z),
    z1: Math.max(a.z, b.z),
    ...flags,
  };
}
