import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import type { Obstacle } from '../../engine/world/colliders';
import type { Rect } from '../../engine/world/land';
import { TILE, WORLD_R } from '../../engine/world/landmarks';
import { PATHS, pathDist } from '../../engine/world/roads';
import { parseTileKey, tiles } from '../beds';
import { around } from '../building/geometry';
import { paths } from '../buildings';
import { navSolidsNear } from './solids';

/** Side of a cell of the pathfinding grid, in metres. */
export const CELL = 0.5;
/** Distance from the centre of the world to the edge of the grid, in metres. */
export const GRID_EDGE = WORLD_R + 1;
/** Number of cells along one side of the grid. */
export const CELLS_PER_SIDE = (2 * GRID_EDGE) / CELL;

/** Cost of stepping onto a cell. 0 means that it is blocked. */
const NAV_C = { path: 4, road: 7, open: 10, bed: 24 };

/** Distance in metres that a path keeps from obstacles. */
export const NAV_BODY = 0.34;
/** Distance in metres that a path keeps from obstacles in narrow gaps. */
export const NAV_TIGHT = 0.18;

/** Age in seconds at which the grid is updated from the farm. */
const MAX_GRID_AGE = 2;

/** Creates an empty grid. */
export const createGrid = () => new Uint8Array(CELLS_PER_SIDE * CELLS_PER_SIDE);

/** The grids on which paths are planned. */
export const NAV = {
  normal: createGrid(),
  /** the grid in which narrow gaps are open */
  tight: createGrid(),
  /** true if `tight` is up to date; it is rarely needed, so it is updated on demand */
  isTightCurrent: false,
  /** the parts that never change: the edge of the world, and the roads */
  base: null as Uint8Array | null,
  /** `game.time` of the last update */
  updateTime: -Infinity,
};

/** Returns the column of an x, or the row of a z. It may lie outside the grid. */
export const cellIndex = (coordinate: number) => Math.floor((coordinate + GRID_EDGE) / CELL);
/** Returns the centre of a column or row, in metres. */
export const cellCentre = (i: number) => (i + 0.5) * CELL - GRID_EDGE;
/** True if the grid has this column and row. */
export const isInGrid = (i: number, j: number) =>
  i >= 0 && j >= 0 && i < CELLS_PER_SIDE && j < CELLS_PER_SIDE;

/** Returns the index of the cell at a point, or -1 outside the grid. */
export function cellAtPoint(x: number, z: number): number {
  const i = cellIndex(x);
  const j = cellIndex(z);
  return isInGrid(i, j) ? CELLS_PER_SIDE * j + i : -1;
}

/** Sets the cost of each cell in a rectangle to the result of `newCost`, which gets the cell's centre and old cost. */
function updateCells(
  cells: Uint8Array,
  { x0, x1, z0, z1 }: Rect,
  newCost: (x: number, z: number, oldCost: number) => number,
) {
  const lastColumn = Math.min(CELLS_PER_SIDE - 1, cellIndex(x1));
  const lastRow = Math.min(CELLS_PER_SIDE - 1, cellIndex(z1));
  for (let j = Math.max(0, cellIndex(z0)); j <= lastRow; j++) {
    for (let i = Math.max(0, cellIndex(x0)); i <= lastColumn; i++) {
      const cell = CELLS_PER_SIDE * j + i;
      cells[cell] = newCost(cellCentre(i), cellCentre(j), cells[cell] as number);
    }
  }
}

/** Returns a rectangle that is extended by `margin` metres on each side. */
const extendRect = ({ x0, x1, z0, z1 }: Rect, margin: number): Rect => ({
  x0: x0 - margin,
  x1: x1 + margin,
  z0: z0 - margin,
  z1: z1 + margin,
});

/** Creates a grid with the edge of the world and the roads. */
function createBaseGrid(): Uint8Array {
  const base = createGrid().fill(NAV_C.open);
  for (const [startX, startZ, endX, endZ] of PATHS) {
    const x0 = Math.min(startX, endX);
    const x1 = Math.max(startX, endX);
    const z0 = Math.min(startZ, endZ);
    const z1 = Math.max(startZ, endZ);
    updateCells(base, extendRect({ x0, x1, z0, z1 }, 1), (x, z, oldCost) =>
      pathDist(x, z, PATHS) < 0.9 ? NAV_C.road : oldCost,
    );
  }
  const squaredWorldRadius = (WORLD_R - 0.4) ** 2;
  updateCells(base, around(0, 0, GRID_EDGE), (x, z, oldCost) =>
    x * x + z * z > squaredWorldRadius ? 0 : oldCost,
  );
  return base;
}

/** Sets the cost of a square of the crop grid, except for blocked cells. */
const setTileCost = (cells: Uint8Array, i: number, j: number, cost: number) =>
  updateCells(
    cells,
    around(i * TILE, j * TILE, TILE / 2 - 0.01),
    (_x, _z, oldCost) => oldCost && cost,
  );

/** Blocks the cells within `radius` metres of a point. */
const blockCircle = (cells: Uint8Array, x: number, z: number, radius: number) =>
  updateCells(cells, around(x, z, radius), (cellX, cellZ, oldCost) =>
    (cellX - x) ** 2 + (cellZ - z) ** 2 < radius * radius ? 0 : oldCost,
  );

/** Blocks the cells that an obstacle covers, and those within `bodyRadius` metres of it. */
export function blockObstacle(cells: Uint8Array, obstacle: Obstacle, bodyRadius: number) {
  if (!('rect' in obstacle))
    return blockCircle(cells, obstacle.x, obstacle.z, obstacle.radius + bodyRadius);
  const { x0, x1, z0, z1 } = obstacle;
  updateCells(cells, extendRect(obstacle, bodyRadius), (x, z, oldCost) => {
    const dx = x - clamp(x, x0, x1);
    const dz = z - clamp(z, z0, z1);
    return dx * dx + dz * dz < bodyRadius * bodyRadius ? 0 : oldCost;
  });
}

/** Updates a grid from the farm's beds, stone paths and obstacles. */
function rebuildGrid(cells: Uint8Array, base: Uint8Array, bodyRadius: number) {
  cells.set(base);
  for (const tile of tiles.values())
    if (tile.isTilled) setTileCost(cells, tile.i, tile.j, NAV_C.bed);
  for (const key of paths) {
    const { i, j } = parseTileKey(key);
    setTileCost(cells, i, j, NAV_C.path);
  }
  for (const obstacle of navSolidsNear(0, 0, GRID_EDGE)) blockObstacle(cells, obstacle, bodyRadius);
}

/** Updates the grid from the farm if it is too old, or in any case with `force`. */
export function updateGrid(force = false): void {
  if (!force && game.time - NAV.updateTime <= MAX_GRID_AGE && game.time >= NAV.updateTime) return;
  NAV.base ??= createBaseGrid();
  NAV.updateTime = game.time;
  NAV.isTightCurrent = false;
  rebuildGrid(NAV.normal, NAV.base, NAV_BODY);
}

/** Returns the grid, up to date, with narrow gaps open or closed. */
export function gridFor(allowsNarrowGaps: boolean) {
  updateGrid();
  if (!allowsNarrowGaps) return NAV.normal;
  if (!NAV.isTightCurrent && NAV.base) rebuildGrid(NAV.tight, NAV.base, NAV_TIGHT);
  NAV.isTightCurrent = true;
  return NAV.tight;
}

/** True if a walker can stand at a point. */
export function navFree(x: number, z: number): boolean {
  updateGrid();
  const cell = cellAtPoint(x, z);
  return cell >= 0 && NAV.normal[cell] !== 0;
}
