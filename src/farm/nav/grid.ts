import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import type { Obstacle } from '../../engine/world/colliders';
import type { Rect } from '../../engine/world/land';
import { TILE, WORLD_R } from '../../engine/world/landmarks';
import { PATHS, pathDist } from '../../engine/world/roads';
import { parseTileKey, tiles } from '../beds';
import { squareAround } from '../building/geometry';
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
  /** the grid in which narrow gaps are closed */
  normalGrid: createGrid(),
  /** the grid in which narrow gaps are open */
  tightGrid: createGrid(),
  /** true if `tightGrid` is up to date; it is rarely needed, so it is updated on demand */
  isTightGridUpToDate: false,
  /** the parts that never change: the edge of the world, and the roads */
  landscapeGrid: null as Uint8Array | null,
  /** `game.time` of the last update */
  updateTime: -Infinity,
};

/** Returns the column of an x, or the row of a z. It may lie outside the grid. */
export const columnOrRowAt = (coordinate: number) => Math.floor((coordinate + GRID_EDGE) / CELL);
/** Returns the centre of a column or row, in metres. */
export const cellCentre = (index: number) => (index + 0.5) * CELL - GRID_EDGE;
/** True if the grid has this column and row. */
export const isInGrid = (column: number, row: number) =>
  column >= 0 && row >= 0 && column < CELLS_PER_SIDE && row < CELLS_PER_SIDE;

/** Returns the index of the cell at a point, or -1 outside the grid. */
export function cellAtPoint(x: number, z: number): number {
  const column = columnOrRowAt(x);
  const row = columnOrRowAt(z);
  return isInGrid(column, row) ? CELLS_PER_SIDE * row + column : -1;
}

/** Sets the cost of each cell in a rectangle to the result of `newCost`, which gets the cell's centre and old cost. */
function updateCells(
  cells: Uint8Array,
  { x0, x1, z0, z1 }: Rect,
  newCost: (x: number, z: number, oldCost: number) => number,
) {
  const lastColumn = Math.min(CELLS_PER_SIDE - 1, columnOrRowAt(x1));
  const lastRow = Math.min(CELLS_PER_SIDE - 1, columnOrRowAt(z1));
  for (let row = Math.max(0, columnOrRowAt(z0)); row <= lastRow; row++) {
    for (let column = Math.max(0, columnOrRowAt(x0)); column <= lastColumn; column++) {
      const cell = CELLS_PER_SIDE * row + column;
      cells[cell] = newCost(cellCentre(column), cellCentre(row), cells[cell] as number);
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
function createLandscapeGrid(): Uint8Array {
  const landscapeGrid = createGrid().fill(NAV_C.open);
  for (const [startX, startZ, endX, endZ] of PATHS) {
    const x0 = Math.min(startX, endX);
    const x1 = Math.max(startX, endX);
    const z0 = Math.min(startZ, endZ);
    const z1 = Math.max(startZ, endZ);
    updateCells(landscapeGrid, extendRect({ x0, x1, z0, z1 }, 1), (x, z, oldCost) =>
      pathDist(x, z, PATHS) < 0.9 ? NAV_C.road : oldCost,
    );
  }
  const squaredWorldRadius = (WORLD_R - 0.4) ** 2;
  updateCells(landscapeGrid, squareAround(0, 0, GRID_EDGE), (x, z, oldCost) =>
    x * x + z * z > squaredWorldRadius ? 0 : oldCost,
  );
  return landscapeGrid;
}

/** Sets the cost of the pathfinding cells in one square of the crop grid. Blocked cells stay blocked. */
const setTileCost = (cells: Uint8Array, i: number, j: number, cost: number) =>
  updateCells(
    cells,
    squareAround(i * TILE, j * TILE, TILE / 2 - 0.01),
    (_x, _z, oldCost) => oldCost && cost,
  );

/** Blocks the cells within `radius` metres of a point. */
const blockCircle = (cells: Uint8Array, x: number, z: number, radius: number) =>
  updateCells(cells, squareAround(x, z, radius), (cellX, cellZ, oldCost) =>
    (cellX - x) ** 2 + (cellZ - z) ** 2 < radius * radius ? 0 : oldCost,
  );

/** Blocks the cells that an obstacle covers, and those within `clearance` metres of it. */
export function blockObstacle(cells: Uint8Array, obstacle: Obstacle, clearance: number) {
  if (!('rect' in obstacle))
    return blockCircle(cells, obstacle.x, obstacle.z, obstacle.radius + clearance);
  const { x0, x1, z0, z1 } = obstacle;
  updateCells(cells, extendRect(obstacle, clearance), (x, z, oldCost) => {
    const dx = x - clamp(x, x0, x1);
    const dz = z - clamp(z, z0, z1);
    return dx * dx + dz * dz < clearance * clearance ? 0 : oldCost;
  });
}

/** Updates a grid from the farm's beds, stone paths and obstacles. */
function rebuildGrid(cells: Uint8Array, landscapeGrid: Uint8Array, clearance: number) {
  cells.set(landscapeGrid);
  for (const tile of tiles.values())
    if (tile.isTilled) setTileCost(cells, tile.i, tile.j, NAV_C.bed);
  for (const key of paths) {
    const { i, j } = parseTileKey(key);
    setTileCost(cells, i, j, NAV_C.path);
  }
  for (const obstacle of navSolidsNear(0, 0, GRID_EDGE)) blockObstacle(cells, obstacle, clearance);
}

/** Updates the grid from the farm if it is too old, or in any case with `isForced`. */
export function updateGrid(isForced = false): void {
  if (!isForced && game.time - NAV.updateTime <= MAX_GRID_AGE && game.time >= NAV.updateTime)
    return;
  NAV.landscapeGrid ??= createLandscapeGrid();
  NAV.updateTime = game.time;
  NAV.isTightGridUpToDate = false;
  rebuildGrid(NAV.normalGrid, NAV.landscapeGrid, NAV_BODY);
}

/** Updates and returns the grid for a path search. With `allowsNarrowGaps`, narrow gaps are open in it. */
export function gridFor(allowsNarrowGaps: boolean) {
  updateGrid();
  if (!allowsNarrowGaps) return NAV.normalGrid;
  if (!NAV.isTightGridUpToDate && NAV.landscapeGrid)
    rebuildGrid(NAV.tightGrid, NAV.landscapeGrid, NAV_TIGHT);
  NAV.isTightGridUpToDate = true;
  return NAV.tightGrid;
}

/** True if a walker can stand at a point. */
export function navFree(x: number, z: number): boolean {
  updateGrid();
  const cell = cellAtPoint(x, z);
  return cell >= 0 && NAV.normalGrid[cell] !== 0;
}
