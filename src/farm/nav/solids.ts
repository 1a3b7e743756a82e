import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { rockRadius, rocks } from '../../engine/world/rocks';
import {
  buildObs,
  type Circle,
  fenceObs,
  type Obstacle,
  obstacles,
} from '../../engine/world/solid';
import { treeRadius, trees } from '../../engine/world/trees';

/** Radius of the body that `navSegClear` moves, in metres. */
const SLIM_RADIUS = 0.2;

/** Returns the obstacles within about R metres of a point, including trees and rocks. */
export function navSolidsNear(x: number, z: number, R: number): Obstacle[] {
  const isNearby = (obstacle: Obstacle) =>
    'rect' in obstacle
      ? obstacle.x0 < x + R && obstacle.x1 > x - R && obstacle.z0 < z + R && obstacle.z1 > z - R
      : Math.abs(obstacle.x - x) < R + obstacle.r && Math.abs(obstacle.z - z) < R + obstacle.r;
  const found: Obstacle[] = [];
  for (const obstacle of obstacles)
    if (!obstacle.broken && isNearby(obstacle)) found.push(obstacle);
  // broken pieces of the farm's fence count, too: people use the gates
  for (const obstacle of fenceObs) if (isNearby(obstacle)) found.push(obstacle);
  for (const obstacle of buildObs) if (!obstacle.broken && isNearby(obstacle)) found.push(obstacle);
  const isClose = (obstacle: Pos) =>
    Math.abs(obstacle.x - x) < R + 1 && Math.abs(obstacle.z - z) < R + 1;
  const circleOf = (obstacle: Pos, r: number): Circle => ({ x: obstacle.x, z: obstacle.z, r });
  for (const tree of trees) {
    if (tree.reach && tree.stage !== 'gone' && isClose(tree))
      found.push(circleOf(tree, treeRadius(tree)));
  }
  for (const rock of rocks)
    if (rock.stage !== 'gone' && isClose(rock)) found.push(circleOf(rock, rockRadius(rock)));
  return found;
}

/** Returns the distance from a point to the edge of an obstacle, in metres; 0 or less inside it. */
export const gap = (x: number, z: number, obstacle: Obstacle) =>
  'rect' in obstacle
    ? Math.hypot(x - clamp(x, obstacle.x0, obstacle.x1), z - clamp(z, obstacle.z0, obstacle.z1))
    : Math.hypot(x - obstacle.x, z - obstacle.z) - obstacle.r;

/** True if a slim body can move straight from a to b without touching an obstacle of the list. */
export function navSegClear(
  ax: number,
  az: number,
  bx: number,
  bz: number,
  list: readonly Obstacle[],
): boolean {
  const n = Math.max(1, Math.ceil(Math.hypot(bx - ax, bz - az) / 0.1));
  for (let k = 1; k <= n; k++) {
    const x = ax + ((bx - ax) * k) / n;
    const z = az + ((bz - az) * k) / n;
    if (list.some((obstacle) => gap(x, z, obstacle) < SLIM_RADIUS)) return false;
  }
  return true;
}
