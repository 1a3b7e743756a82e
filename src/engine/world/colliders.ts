import { hook } from '../core/hook';
import { clamp } from '../core/maths';
import type { Pos } from '../core/points';
import type { Rect } from './land';
import { rockRadius, rocks } from './rocks';
import { treeRadius, trees } from './trees';

export interface ColliderOptions {
  /** for a sale sign: the key of its land cell */
  sign?: string;
  /** walkers can pass, although the collider stays in its list: a broken piece of fence, or something being moved */
  broken?: boolean;
  /** true if the collider may move while it is in a list: the grid doesn't notice when others move */
  canMove?: true;
}

export interface CircleCollider extends ColliderOptions {
  x: number;
  z: number;
  radius: number;
}

export interface BoxCollider extends Rect, ColliderOptions {
  rect: true;
}

/** A collider: nobody can walk through it. */
export type Obstacle = CircleCollider | BoxCollider;

/** Colliders of fixed things, such as the house, the well and sale signs. */
export const obstacles: Obstacle[] = [];
/** Colliders of the farm's fence. */
export const fenceObs: BoxCollider[] = [];
/** Colliders of the buildings that the player has built. */
export const buildObs: BoxCollider[] = [];

/** Pushes a round body out of a rectangle. */
export function pushRect(pos: Pos, bodyRadius: number, rect: Rect): void {
  const dx = pos.x - clamp(pos.x, rect.x0, rect.x1);
  const dz = pos.z - clamp(pos.z, rect.z0, rect.z1);
  const squaredDistance = dx * dx + dz * dz;
  if (squaredDistance > bodyRadius * bodyRadius) return;
  if (squaredDistance >= 1e-8) {
    const pushFactor = bodyRadius / Math.sqrt(squaredDistance) - 1;
    pos.x += dx * pushFactor;
    pos.z += dz * pushFactor;
    return;
  }
  // the centre is inside the rectangle: push it out the shortest way
  const westDistance = pos.x - rect.x0;
  const eastDistance = rect.x1 - pos.x;
  const northDistance = pos.z - rect.z0;
  const southDistance = rect.z1 - pos.z;
  const shortestDistance = Math.min(westDistance, eastDistance, northDistance, southDistance);
  if (shortestDistance === westDistance) pos.x = rect.x0 - bodyRadius;
  else if (shortestDistance === eastDistance) pos.x = rect.x1 + bodyRadius;
  else if (shortestDistance === northDistance) pos.z = rect.z0 - bodyRadius;
  else pos.z = rect.z1 + bodyRadius;
}

/** Pushes a round body out of the circle around (x, z). */
export function pushCircle(
  pos: Pos,
  bodyRadius: number,
  x: number,
  z: number,
  radius: number,
): void {
  const dx = pos.x - x;
  const dz = pos.z - z;
  const squaredDistance = dx * dx + dz * dz;
  const minDistance = radius + bodyRadius;
  if (squaredDistance <= 1e-6 || squaredDistance >= minDistance * minDistance) return;
  const factor = minDistance / Math.sqrt(squaredDistance);
  pos.x = x + dx * factor;
  pos.z = z + dz * factor;
}

/** True if a round body at (x, z) doesn't touch a rectangle. */
const isClearOf = (rect: Rect, x: number, z: number, bodyRadius: number) =>
  x < rect.x0 - bodyRadius ||
  x > rect.x1 + bodyRadius ||
  z < rect.z0 - bodyRadius ||
  z > rect.z1 + bodyRadius;

/** Distance in metres beyond which no tree or rock can touch a walker. */
const TOUCH_DISTANCE = 2;
/**
 * Margin around a grid cell, in metres. Colliders in it are also listed in the cell, because a walker there can touch
 * them, or be pushed against them by other colliders.
 */
const GRID_CELL_MARGIN = 4;
/** Side length of a grid cell, in metres. */
const GRID_CELL_SIZE = 4;
/** Number of grid cells in a row. The world's origin is in the middle of the grid. */
const CELLS_PER_ROW = 1024;

const gridCoordinate = (position: number) =>
  Math.floor(position / GRID_CELL_SIZE) + CELLS_PER_ROW / 2;

/**
 * Makes a spatial grid of a list of colliders, so that walkers don't have to check hundreds of trees and fences in
 * every frame. Returns a function that gives the colliders near a point: first those that can move, then the others, in
 * the list's order. Add colliders only at the end of the list: the grid is rebuilt when its length or its last item
 * changes.
 */
function makeColliderFinder<T extends (Pos | Rect) & ColliderOptions>(
  colliders: readonly T[],
): (x: number, z: number) => readonly T[] {
  const cells = new Map<number, T[]>();
  let movableColliders: T[] = [];
  let knownColliderCount = 0;
  let lastCollider: T | undefined;
  const addToGrid = (collider: T) => {
    const { x0, x1, z0, z1 } = 'x0' in collider ? collider : boundsOf(collider);
    for (
      let j = gridCoordinate(z0 - GRID_CELL_MARGIN);
      j <= gridCoordinate(z1 + GRID_CELL_MARGIN);
      j++
    ) {
      for (
        let i = gridCoordinate(x0 - GRID_CELL_MARGIN);
        i <= gridCoordinate(x1 + GRID_CELL_MARGIN);
        i++
      ) {
        const cell = cells.get(CELLS_PER_ROW * j + i);
        if (cell) cell.push(collider);
        else cells.set(CELLS_PER_ROW * j + i, [...movableColliders, collider]);
      }
    }
  };
  return (x, z) => {
    if (
      knownColliderCount !== colliders.length ||
      lastCollider !== colliders[knownColliderCount - 1]
    ) {
      knownColliderCount = colliders.length;
      lastCollider = colliders[knownColliderCount - 1];
      cells.clear();
      movableColliders = colliders.filter(({ canMove }) => canMove);
      for (const collider of colliders) if (!collider.canMove) addToGrid(collider);
    }
    return cells.get(CELLS_PER_ROW * gridCoordinate(z) + gridCoordinate(x)) ?? movableColliders;
  };
}
const boundsOf = ({ x, z, radius = 0 }: Pos & { radius?: number }): Rect => ({
  x0: x - radius,
  x1: x + radius,
  z0: z - radius,
  z1: z + radius,
});

const obstaclesNear = makeColliderFinder(obstacles);
const fenceNear = makeColliderFinder(fenceObs);
const wallsNear = makeColliderFinder(buildObs);
const treesNear = makeColliderFinder(trees);
const rocksNear = makeColliderFinder(rocks);

/** Pushes a round body out of all colliders, one after the other. With `skipFence`, it can pass the farm's fence. */
export function resolveObstacles(pos: Pos, bodyRadius: number, skipFence = false): void {
  // runs for every walker in every frame, so the position is read again only after a push
  let { x, z } = pos;
  for (const obstacle of obstaclesNear(x, z)) {
    if (obstacle.broken) continue;
    if (!('rect' in obstacle)) pushCircle(pos, bodyRadius, obstacle.x, obstacle.z, obstacle.radius);
    else if (isClearOf(obstacle, x, z, bodyRadius)) continue;
    else pushRect(pos, bodyRadius, obstacle);
    ({ x, z } = pos);
  }
  if (!skipFence) pushOutOfBoxes(pos, bodyRadius, fenceNear(pos.x, pos.z));
  pushOutOfBoxes(pos, bodyRadius, wallsNear(pos.x, pos.z));
  ({ x, z } = pos);
  for (const tree of treesNear(x, z)) {
    if (
      tree.stage === 'gone' ||
      Math.abs(tree.x - x) > TOUCH_DISTANCE ||
      Math.abs(tree.z - z) > TOUCH_DISTANCE
    )
      continue;
    pushCircle(pos, bodyRadius, tree.x, tree.z, treeRadius(tree));
    ({ x, z } = pos);
  }
  for (const rock of rocksNear(x, z)) {
    if (
      rock.stage === 'gone' ||
      Math.abs(rock.x - x) > TOUCH_DISTANCE ||
      Math.abs(rock.z - z) > TOUCH_DISTANCE
    )
      continue;
    pushCircle(pos, bodyRadius, rock.x, rock.z, rockRadius(rock));
    ({ x, z } = pos);
  }
}

function pushOutOfBoxes(pos: Pos, bodyRadius: number, walls: readonly BoxCollider[]): void {
  let { x, z } = pos;
  for (const wall of walls) {
    if (wall.broken || isClearOf(wall, x, z, bodyRadius)) continue;
    pushRect(pos, bodyRadius, wall);
    ({ x, z } = pos);
  }
}

/** Pushes a walker out of closed gates. Implemented by the module of the fence. */
export const fenceSolid = hook((_pos: Pos, _bodyRadius: number): void => {});

/** Adds a collider to the fixed ones, or removes it. */
export function setStaticSolid(obstacle: Obstacle, isSolid: boolean): void {
  const index = obstacles.indexOf(obstacle);
  if (isSolid && index < 0) obstacles.push(obstacle);
  if (!isSolid && index >= 0) obstacles.splice(index, 1);
}
