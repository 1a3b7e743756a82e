import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import type { Rect } from '../../engine/world/land';
import { TILE, WORLD_R } from '../../engine/world/landmarks';
import { PATHS, pathDist } from '../../engine/world/roads';
import type { Obstacle } from '../../engine/world/solid';
import { parseTileKey, tiles } from '../beds';
import { around } from '../building/space';
import { paths } from '../buildings';
import { navSolidsNear } from './solids';

/** Side of a cell, in metres. */
export const CELL = 0.5;
/** Distance from the centre of the world to the edge of the grid, in metres. */
export const GRID_EDGE = WORLD_R + 1;
/** Number of cells along one side of the grid. */
export const CELLS_PER_SIDE = (2 * GRID_EDGE) / CELL;

/** Cost of stepping onto a cell. 0 means that it is blocked. */
const NAV_C = { path: 4, road: 7, open: 10, bed: 24 };

/** Distance in metres that a path keeps from obstacles. */
export const NAV_BODY = 0.34;
/** The same in narrow gaps. */
export const NAV_TIGHT = 0.18;

/** Age in seconds at which the grid is updated from the farm. */
const MAX_GRID_AGE = 2;

/** Creates an empty grid. */
export const createGrid = () => new Uint8Array(CELLS_PER_SIDE * CELLS_PER_SIDE);

/** The grids on which paths are planned. */
export const NAV = {
  normal: createGrid(),
  /** the same with narrow gaps open */
  tight: createGrid(),
  /** whether `tight` is up to date; it is rarely needed, so it is updated on demand */
  tightKnown: false,
  /** the parts that never change: the edge of the world, and the roads */
  base: null as Uint8Array | null,
  /** `game.time` of the last update */
  at: -Infinity,
};

/** Returns the column of an x, or the row of a z. It may lie outside the grid. */
export const cellIndex = (v: number) => Math.floor((v + GRID_EDGE) / CELL);
/** Returns the centre of a column or row, in metres. */
export const cellCentre = (i: number) => (i + 0.5) * CELL - GRID_EDGE;
export const isInGrid = (i: number, j: number) =>
  i >= 0 && j >= 0 && i < CELLS_PER_SIDE && j < CELLS_PER_SIDE;

/** Returns the index of the cell at a point, or -1 outside the grid. */
export function cellAtPoint(x: number, z: number): number {
  const i = cellIndex(x);
  const j = cellIndex(z);
  return isInGrid(i, j) ? CELLS_PER_SIDE * j + i : -1;
}

/** Sets each cell of a rectangle to the result of `next`, which gets the cell's centre and its old value. */
function updateCells(
  cells: Uint8Array,
  { x0, x1, z0, z1 }: Rect,
  next: (x: number, z: number, old: number) => number,
) {
  const i1 = Math.min(CELLS_PER_SIDE - 1, cellIndex(x1));
  const j1 = Math.min(CELLS_PER_SIDE - 1, cellIndex(z1));
  for (let j = Math.max(0, cellIndex(z0)); j <= j1; j++) {
    for (let i = Math.max(0, cellIndex(x0)); i <= i1; i++) {
      const cell = CELLS_PER_SIDE * j + i;
      cells[cell] = next(cellCentre(i), cellCentre(j), cells[cell] as number);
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

function createBaseGrid(): Uint8Array {
  const base = createGrid().fill(NAV_C.open);
  for (const [ax, az, bx, bz] of PATHS) {
    const x0 = Math.min(ax, bx);
    const x1 = Math.max(ax, bx);
    const z0 = Math.min(az, bz);
    const z1 = Math.max(az, bz);
    updateCells(base, extendRect({ x0, x1, z0, z1 }, 1), (x, z, old) =>
      pathDist(x, z, PATHS) < 0.9 ? NAV_C.road : old,
    );
  }
  const rim = (WORLD_R - 0.4) ** 2;
  updateCells(base, around(0, 0, GRID_EDGE), (x, z, old) => (x * x + z * z > rim ? 0 : old));
  return base;
}

/** Sets the cost of a square of the crop grid, except for blocked cells. */
const setTileCost = (cells: Uint8Array, i: number, j: number, cost: number) =>
  updateCells(cells, around(i * TILE, j * TILE, TILE / 2 - 0.01), (_x, _z, old) => old && cost);

/** Blocks the cells within r metres of a point. */
const blockCircle = (cells: Uint8Array, x: number, z: number, r: number) =>
  updateCells(cells, around(x, z, r), (cx, cz, old) =>
    (cx - x) ** 2 + (cz - z) ** 2 < r * r ? 0 : old,
  );

/** Blocks the cells that an obstacle covers, and those within `body` metres of it. */
export function blockObstacle(cells: Uint8Array, obstacle: Obstacle, body: number) {
  if (!('rect' in obstacle)) return blockCircle(cells, obstacle.x, obstacle.z, obstacle.r + body);
  const { x0, x1, z0, z1 } = obstacle;
  updateCells(cells, extendRect(obstacle, body), (x, z, old) => {
    const dx = x - clamp(x, x0, x1);
    const dz = z - clamp(z, z0, z1);
    return dx * dx + dz * dz < body * body ? 0 : old;
  });
}

/** Updates a grid from the farm's beds, stone paths and obstacles. */
function rebuildGrid(cells: Uint8Array, base: Uint8Array, body: number) {
  cells.set(base);
  for (const tile of tiles.values()) if (tile.soil) setTileCost(cells, tile.i, tile.j, NAV_C.bed);
  for (const key of paths) {
    const { i, j } = parseTileKey(key);
    setTileCost(cells, i, j, NAV_C.path);
  }
  for (const obstacle of navSolidsNear(0, 0, GRID_EDGE)) blockObstacle(cells, obstacle, body);
}

/** Updates the grid from the farm if it is too old, or in any case with `force`. */
export function updateGrid(force = false): void {
  if (!force && game.time - NAV.at <= MAX_GRID_AGE && game.time >= NAV.at) return;
  NAV.base ??= createBaseGrid();
  NAV.at = game.time;
  NAV.tightKnown = false;
  rebuildGrid(NAV.normal, NAV.base, NAV_BODY);
}

/** Returns the grid, up to date, with narrow gaps open or closed. */
export function gridFor(tight: boolean) {
  updateGrid();
  if (!tight) return NAV.normal;
  if (!NAV.tightKnown && NAV.base) rebuildGrid(NAV.tight, NAV.base, NAV_TIGHT);
  NAV.tightKnown = true;
  return NAV.tight;
}

/** True if a walker can stand at a point. */
export function navFree(x: number, z: number): boolean {
  updateGrid();
  const cell = cellAtPoint(x, z);
  return cell >= 0 && NAV.normal[cell] !== 0;
}
