import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import {
  buildObs,
  type CircleCollider,
  fenceObs,
  type Obstacle,
  obstacles,
} from '../../engine/world/colliders';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { treeRadius, trees } from '../../engine/world/trees';

/** Radius in metres of the body for which `navSegClear` checks whether a straight line is clear. */
const SLIM_BODY_RADIUS = 0.2;

/** Returns the obstacles within about `searchRadius` metres of a point, including trees and rocks. */
export function navSolidsNear(x: number, z: number, searchRadius: number): Obstacle[] {
  const isNearby = (obstacle: Obstacle) =>
    'rect' in obstacle
      ? obstacle.x0 < x + searchRadius &&
        obstacle.x1 > x - searchRadius &&
        obstacle.z0 < z + searchRadius &&
        obstacle.z1 > z - searchRadius
      : Math.abs(obstacle.x - x) < searchRadius + obstacle.radius &&
        Math.abs(obstacle.z - z) < searchRadius + obstacle.radius;
  const foundObstacles: Obstacle[] = [];
  for (const obstacle of obstacles)
    if (!obstacle.broken && isNearby(obstacle)) foundObstacles.push(obstacle);
  // broken pieces of the farm's fence count, too, so that paths lead through the gates and not through the gaps
  for (const obstacle of fenceObs) if (isNearby(obstacle)) foundObstacles.push(obstacle);
  for (const obstacle of buildObs)
    if (!obstacle.broken && isNearby(obstacle)) foundObstacles.push(obstacle);
  const isTreeOrRockNearby = (position: Pos) =>
    Math.abs(position.x - x) < searchRadius + 1 && Math.abs(position.z - z) < searchRadius + 1;
  const circleOf = (position: Pos, radius: number): CircleCollider => ({
    x: position.x,
    z: position.z,
    radius,
  });
  for (const tree of trees) {
    if (tree.reach && tree.stage !== 'gone' && isTreeOrRockNearby(tree))
      foundObstacles.push(circleOf(tree, treeRadius(tree)));
  }
  for (const rock of rocks)
    if (rock.stage !== 'gone' && isTreeOrRockNearby(rock))
      foundObstacles.push(circleOf(rock, rockRadius(rock)));
  return foundObstacles;
}

/** Returns the distance from a point to the edge of an obstacle, in metres; 0 or less inside it. */
export const distanceToObstacle = (x: number, z: number, obstacle: Obstacle) =>
  'rect' in obstacle
    ? Math.hypot(x - clamp(x, obstacle.x0, obstacle.x1), z - clamp(z, obstacle.z0, obstacle.z1))
    : Math.hypot(x - obstacle.x, z - obstacle.z) - obstacle.radius;

/** True if a slim body can move straight from start to end without touching one of the obstacles. */
export function navSegClear(
  startX: number,
  startZ: number,
  endX: number,
  endZ: number,
  solids: readonly Obstacle[],
): boolean {
  const stepCount = Math.max(1, Math.ceil(Math.hypot(endX - startX, endZ - startZ) / 0.1));
  for (let step = 1; step <= stepCount; step++) {
    const x = startX + ((endX - startX) * step) / stepCount;
    const z = startZ + ((endZ - startZ) * step) / stepCount;
    if (solids.some((obstacle) => distanceToObstacle(x, z, obstacle) < SLIM_BODY_RADIUS))
      return false;
  }
  return true;
}
