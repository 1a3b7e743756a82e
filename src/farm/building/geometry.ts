import { localToWorld, type Pos } from '../../engine/core/points';
import type { BoxCollider, ColliderOptions, Obstacle } from '../../engine/world/colliders';
import type { Rect } from '../../engine/world/land';
import type { Placement } from '../../engine/world/landmarks';

/** Returns the square with its centre at (x, z) that reaches `halfSide` metres to each side. */
export const squareAround = (x: number, z: number, halfSide: number): Rect => ({
  x0: x - halfSide,
  x1: x + halfSide,
  z0: z - halfSide,
  z1: z + halfSide,
});

/** Returns the smallest rectangle around an obstacle. */
export const boundsOf = (obstacle: Obstacle): Rect =>
  'rect' in obstacle ? obstacle : squareAround(obstacle.x, obstacle.z, obstacle.radius);

/** Converts a point relative to a placed thing to world coordinates. */
export const l2w = (thing: Placement, localX: number, localZ: number): Pos =>
  localToWorld(thing, (thing.quarterTurns * Math.PI) / 2, localX, localZ);

/** Converts a point in world coordinates to one relative to a placed thing. */
export function worldToLocal(thing: Placement, x: number, z: number): Pos {
  const angle = (thing.quarterTurns * Math.PI) / 2;
  const sin = Math.sin(angle);
  const cos = Math.cos(angle);
  const dx = x - thing.x;
  const dz = z - thing.z;
  return { x: dx * cos - dz * sin, z: dx * sin + dz * cos };
}

/** Converts a rectangle relative to a placed thing to a collider in world coordinates. */
export function rectL2W(
  thing: Placement,
  { x0, x1, z0, z1 }: Rect,
  options: ColliderOptions = {},
): BoxCollider {
  const corner = l2w(thing, x0, z0);
  const oppositeCorner = l2w(thing, x1, z1);
  return {
    rect: true,
    x0: Math.min(corner.x, oppositeCorner.x),
    x1: Math.max(corner.x, oppositeCorner.x),
    z0: Math.min(corner.z, oppositeCorner.z),
    z1: Math.max(corner.z, oppositeCorner.z),
    ...options,
  };
}
