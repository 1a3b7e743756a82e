import { type Pos, pointOf } from '../../engine/core/points';
import type { Rect } from '../../engine/world/land';
import type { Placed } from '../../engine/world/landmarks';
import type { Box, Obstacle, SolidFlags } from '../../engine/world/solid';

/** The square around a point, r metres to each side. */
export const around = (x: number, z: number, r: number): Rect => ({
  x0: x - r,
  x1: x + r,
  z0: z - r,
  z1: z + r,
});

/** The point lies on it, or less than m metres beside it. */
export const covers = ({ x0, x1, z0, z1 }: Rect, { x, z }: Pos, m: number) =>
  x > x0 - m && x < x1 + m && z > z0 - m && z < z1 + m;

/** The ground that a solid thing takes, whatever its form. */
export const boxOf = (o: Obstacle): Rect => ('rect' in o ? o : around(o.x, o.z, o.r));

/** A point of the world that is (lx, lz) within something that stands there, turned as it is. */
export const l2w = (at: Placed, lx: number, lz: number): Pos =>
  pointOf(at, (at.rot * Math.PI) / 2, lx, lz);

/** The other way: where a point of the world lies within something that stands there. */
export function w2l(at: Placed, x: number, z: number): Pos {
  const turn = (at.rot * Math.PI) / 2;
  const sin = Math.sin(turn);
  const cos = Math.cos(turn);
  const dx = x - at.x;
  const dz = z - at.z;
  return { x: dx * cos - dz * sin, z: dx * sin + dz * cos };
}

/** A rectangle within something that stands there, as a solid box of the world. */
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
