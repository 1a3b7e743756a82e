import type { Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import {
  CELL,
  CELLS_PER_SIDE,
  cellAtPoint,
  cellCentre,
  columnOrRowAt,
  GRID_EDGE,
  gridFor,
  isInGrid,
  NAV,
} from './grid';
import { navSegClear, navSolidsNear } from './solids';

/** A path that was found. */
export interface Route {
  /** the points between which the walker goes in straight lines; the first is the start, the last is at the goal */
  points: Pos[];
  /** true if the path begins in a free cell beside the walker, who stands too close to an obstacle */
  startsBesideWalker: boolean;
}

/** Maximum number of grid cells that one path search visits. */
const NAV_MAX = 60000;
/** Distance in cells within which a walker in a blocked cell looks for a free one. */
const FREE_CELL_RADIUS = 3;
/** Maximum number of path cells that one straight line replaces. It limits how many lines `navSmooth` has to try. */
const MAX_STRAIGHT_CELLS = 28;
/** How much longer a diagonal step is than a straight one, as a share. */
const DIAGONAL_EXTRA = 0.414;

/** The current path search (A*). */
export const currentSearch = {
  /** number of the current search; what earlier ones have left in `searchMemory` is ignored */
  searchId: 0,
  grid: NAV.normalGrid,
  /** true if the walker's own cell is blocked, so that the path begins in a free cell nearby */
  startsBesideWalker: false,
  goalX: 0,
  goalZ: 0,
  arrivalDistance: 0,
  /** number of cells visited so far */
  visitedCount: 0,
  /** number of entries in `searchMemory.heap`, the cells still to visit */
  heapSize: 0,
  /** number of entries in `searchMemory.connectedCells`, the cells from which the goal can be reached */
  connectedCount: 0,
  /** number of these connected cells whose neighbours have been checked */
  checkedCount: 0,
  /** true once the search has found that the start is connected to the goal */
  isGoalReachable: false,
};

const allocateSearchMemory = (cellCount: number) => ({
  /** lowest known cost of a path from the start to the cell */
  cost: new Float32Array(cellCount),
  /** the previous cell on the path */
  previousCell: new Int32Array(cellCount),
  /** number of the search that last reached the cell */
  reachedBySearch: new Uint32Array(cellCount),
  /** number of the search that last finished with the cell */
  finishedBySearch: new Uint32Array(cellCount),
  /** cells to visit, as a binary heap with the lowest `estimatedCost` on top */
  heap: new Int32Array(2 * cellCount),
  /** estimated cost of a path through each cell of the heap */
  estimatedCost: new Float32Array(2 * cellCount),
  /** cells known to be connected to the goal */
  connectedCells: new Int32Array(cellCount),
  /** number of the search that last found the cell connected to its goal */
  connectedBySearch: new Uint32Array(cellCount),
});
/** Memory that all searches share. It is allocated at the first one. */
let searchMemory = allocateSearchMemory(0);

/** Adds a cell to the heap of cells to visit, which keeps the one with the lowest estimated cost on top. */
function pushToHeap(cell: number, estimatedCost: number) {
  const { heap, estimatedCost: estimatedCosts } = searchMemory;
  let index = currentSearch.heapSize++;
  while (index > 0) {
    const parent = (index - 1) >> 1;
    if (!((estimatedCosts[parent] as number) > estimatedCost)) break;
    heap[index] = heap[parent] as number;
    estimatedCosts[index] = estimatedCosts[parent] as number;
    index = parent;
  }
  heap[index] = cell;
  estimatedCosts[index] = estimatedCost;
}

/** Removes the most promising cell from the heap and returns it. */
function popFromHeap(): number {
  const { heap, estimatedCost: estimatedCosts } = searchMemory;
  const topCell = heap[0] as number;
  const lastIndex = --currentSearch.heapSize;
  const cell = heap[lastIndex] as number;
  const estimatedCost = estimatedCosts[lastIndex] as number;
  let index = 0;
  for (;;) {
    let child = 2 * index + 1;
    if (child >= lastIndex) break;
    if (
      child + 1 < lastIndex &&
      (estimatedCosts[child + 1] as number) < (estimatedCosts[child] as number)
    )
      child++;
    if (!((estimatedCosts[child] as number) < estimatedCost)) break;
    heap[index] = heap[child] as number;
    estimatedCosts[index] = estimatedCosts[child] as number;
    index = child;
  }
  heap[index] = cell;
  estimatedCosts[index] = estimatedCost;
  return topCell;
}

/**
 * Estimates the cost of the rest of the path as 6 per cell. Cells of stone path cost only 4, so the search may miss a
 * cheaper detour over them.
 */
function estimateRemainingCost(column: number, row: number): number {
  const dx = Math.abs(column - ((currentSearch.goalX + GRID_EDGE) / CELL - 0.5));
  const dz = Math.abs(row - ((currentSearch.goalZ + GRID_EDGE) / CELL - 0.5));
  const distance =
    Math.max(dx, dz) + DIAGONAL_EXTRA * Math.min(dx, dz) - currentSearch.arrivalDistance / CELL;
  return distance > 0 ? 6 * distance : 0;
}

/**
 * Returns the free cell where a path begins: the walker's own cell, or else the nearest one that the walker can reach
 * in a straight line. This keeps a walker close to a fence from jumping over it. If no free cell nearby can be reached
 * like that, returns the nearest one; if all are blocked, returns -1.
 */
export function navNearFree(
  startCell: number,
  radius: number,
  walkerX?: number,
  walkerZ?: number,
): number {
  if (startCell < 0 || currentSearch.grid[startCell]) return startCell;
  const column = startCell % CELLS_PER_SIDE;
  const row = (startCell - column) / CELLS_PER_SIDE;
  const freeCells: { cell: number; squaredDistance: number }[] = [];
  for (let rowOffset = -radius; rowOffset <= radius; rowOffset++) {
    for (let columnOffset = -radius; columnOffset <= radius; columnOffset++) {
      if (!isInGrid(column + columnOffset, row + rowOffset)) continue;
      const nearbyCell = startCell + CELLS_PER_SIDE * rowOffset + columnOffset;
      if (currentSearch.grid[nearbyCell])
        freeCells.push({
          cell: nearbyCell,
          squaredDistance: columnOffset * columnOffset + rowOffset * rowOffset,
        });
    }
  }
  freeCells.sort((a, b) => a.squaredDistance - b.squaredDistance);
  const nearestCell = freeCells[0]?.cell ?? -1;
  if (walkerX === undefined || walkerZ === undefined) return nearestCell;
  const solids = navSolidsNear(walkerX, walkerZ, radius * CELL + 1);
  const isReachable = ({ cell }: { cell: number }) =>
    navSegClear(
      walkerX,
      walkerZ,
      cellCentre(cell % CELLS_PER_SIDE),
      cellCentre(Math.floor(cell / CELLS_PER_SIDE)),
      solids,
    );
  return freeCells.find(isReachable)?.cell ?? nearestCell;
}

/**
 * Starts a search for a path from the start to within `arrivalDistance` metres of the goal, and returns its number. The
 * new search replaces the previous one.
 */
export function beginSearch(
  startX: number,
  startZ: number,
  goalX: number,
  goalZ: number,
  arrivalDistance: number,
  allowsNarrowGaps = false,
): number {
  const grid = gridFor(allowsNarrowGaps);
  if (!searchMemory.cost.length)
    searchMemory = allocateSearchMemory(CELLS_PER_SIDE * CELLS_PER_SIDE);
  const ownCell = cellAtPoint(startX, startZ);
  setFields(currentSearch, { grid, goalX, goalZ, arrivalDistance });
  setFields(currentSearch, {
    visitedCount: 0,
    heapSize: 0,
    connectedCount: 0,
    checkedCount: 0,
    isGoalReachable: false,
  });
  currentSearch.searchId++;
  const start = navNearFree(ownCell, FREE_CELL_RADIUS, startX, startZ);
  currentSearch.startsBesideWalker = start !== ownCell;
  if (start >= 0) queueCell(start, -1, 0);
  for (
    let row = columnOrRowAt(goalZ - arrivalDistance);
    row <= columnOrRowAt(goalZ + arrivalDistance);
    row++
  ) {
    for (
      let column = columnOrRowAt(goalX - arrivalDistance);
      column <= columnOrRowAt(goalX + arrivalDistance);
      column++
    ) {
      if (isInGrid(column, row) && isNearGoal(column, row))
        addConnectedCell(CELLS_PER_SIDE * row + column);
    }
  }
  return currentSearch.searchId;
}

/** Adds a cell to those connected to the goal, if it is free. */
function addConnectedCell(cell: number) {
  const { grid, searchId } = currentSearch;
  if (!grid[cell] || searchMemory.connectedBySearch[cell] === searchId) return;
  searchMemory.connectedBySearch[cell] = searchId;
  searchMemory.connectedCells[currentSearch.connectedCount++] = cell;
  if (searchMemory.reachedBySearch[cell] === searchId) currentSearch.isGoalReachable = true;
}

/**
 * Checks one more cell around the goal. Returns true once it is certain that obstacles enclose the goal. A search into
 * a closed pen thus ends after a few cells, instead of visiting the whole world.
 */
function checkIfGoalIsEnclosed(): boolean {
  if (currentSearch.isGoalReachable) return false;
  if (currentSearch.checkedCount === currentSearch.connectedCount) return true;
  const cell = searchMemory.connectedCells[currentSearch.checkedCount++] as number;
  addConnectedCell(cell - 1);
  addConnectedCell(cell + 1);
  addConnectedCell(cell - CELLS_PER_SIDE);
  addConnectedCell(cell + CELLS_PER_SIDE);
  return false;
}

/** True if a walker in this cell has arrived: the goal is within `arrivalDistance`. */
const isNearGoal = (column: number, row: number) =>
  (cellCentre(column) - currentSearch.goalX) ** 2 + (cellCentre(row) - currentSearch.goalZ) ** 2 <=
  currentSearch.arrivalDistance ** 2;

/** Stores how a cell was reached, and adds the cell to the heap. */
function queueCell(cell: number, previousCell: number, cost: number) {
  searchMemory.reachedBySearch[cell] = currentSearch.searchId;
  searchMemory.cost[cell] = cost;
  searchMemory.previousCell[cell] = previousCell;
  const column = cell % CELLS_PER_SIDE;
  pushToHeap(cell, cost + estimateRemainingCost(column, (cell - column) / CELLS_PER_SIDE));
}

/**
 * Continues the search for at most `cellCount` more cells. Returns the path, null if there is none, or undefined if the
 * search isn't finished.
 */
export function continueSearch(cellCount: number): Route | null | undefined {
  const { finishedBySearch } = searchMemory;
  const { searchId } = currentSearch;
  const maxVisited = Math.min(NAV_MAX, currentSearch.visitedCount + cellCount);
  while (currentSearch.heapSize > 0 && currentSearch.visitedCount < maxVisited) {
    if (checkIfGoalIsEnclosed()) return null;
    const cell = popFromHeap();
    if (finishedBySearch[cell] === searchId) continue;
    finishedBySearch[cell] = searchId;
    currentSearch.visitedCount++;
    const column = cell % CELLS_PER_SIDE;
    const row = (cell - column) / CELLS_PER_SIDE;
    if (isNearGoal(column, row)) return routeTo(cell);
    if (!queueNeighbours(cell)) return null;
  }
  return currentSearch.heapSize > 0 && currentSearch.visitedCount < NAV_MAX ? undefined : null;
}

/**
 * Adds a cell's free neighbours to the cells to visit. Leaves out a diagonal neighbour if the step to it would cut the
 * corner of a blocked cell. Returns false if the heap is full.
 */
function queueNeighbours(cell: number): boolean {
  const { grid, searchId } = currentSearch;
  const { cost, reachedBySearch, finishedBySearch } = searchMemory;
  const costSoFar = cost[cell] as number;
  for (let rowOffset = -1; rowOffset <= 1; rowOffset++) {
    for (let columnOffset = -1; columnOffset <= 1; columnOffset++) {
      // the edge of the world is blocked, so a free cell has neighbours on all sides
      const neighbour = cell + CELLS_PER_SIDE * rowOffset + columnOffset;
      if (!grid[neighbour] || finishedBySearch[neighbour] === searchId) continue;
      const isDiagonal = columnOffset !== 0 && rowOffset !== 0;
      if (isDiagonal && !(grid[cell + columnOffset] && grid[cell + CELLS_PER_SIDE * rowOffset]))
        continue;
      const stepCost = grid[neighbour] as number;
      const totalCost = Math.fround(costSoFar + stepCost * (isDiagonal ? 1 + DIAGONAL_EXTRA : 1));
      if (reachedBySearch[neighbour] === searchId && (cost[neighbour] as number) <= totalCost)
        continue;
      if (currentSearch.heapSize >= searchMemory.heap.length) return false;
      queueCell(neighbour, cell, totalCost);
    }
  }
  return true;
}

// --- turning cells into a natural path ---

function routeTo(goalCell: number): Route {
  const cells: number[] = [];
  for (let cell = goalCell; cell >= 0; cell = searchMemory.previousCell[cell] as number)
    cells.push(cell);
  return {
    points: navSmooth(cells.reverse()),
    startsBesideWalker: currentSearch.startsBesideWalker,
  };
}

/** Replaces sections of the path with straight lines where these don't cost more. Returns the points that remain. */
function navSmooth(cells: number[]): Pos[] {
  const cellPoint = (cell: number) => ({
    x: cellCentre(cell % CELLS_PER_SIDE),
    z: cellCentre(Math.floor(cell / CELLS_PER_SIDE)),
  });
  const cellAt = (i: number) => cells[i] as number;
  const costAt = (i: number) => searchMemory.cost[cellAt(i)] as number;
  const lastIndex = cells.length - 1;
  const points = [cellPoint(cellAt(0))];
  for (let i = 0; i < lastIndex; ) {
    let j = Math.min(lastIndex, i + MAX_STRAIGHT_CELLS);
    while (
      j > i + 1 &&
      lineCost(cellPoint(cellAt(i)), cellPoint(cellAt(j))) > (costAt(j) - costAt(i)) * 1.03 + 1
    )
      j--;
    points.push(cellPoint(cellAt(j)));
    i = j;
  }
  return points;
}

/** Returns the cost of a straight line; Infinity if an obstacle is in the way. */
function lineCost(start: Pos, end: Pos): number {
  const { grid } = currentSearch;
  const length = Math.hypot(end.x - start.x, end.z - start.z);
  const stepCount = Math.max(1, Math.ceil(length / 0.2));
  let previousCell = cellAtPoint(start.x, start.z);
  let totalCost = 0;
  for (let step = 1; step <= stepCount; step++) {
    const cell = cellAtPoint(
      start.x + ((end.x - start.x) * step) / stepCount,
      start.z + ((end.z - start.z) * step) / stepCount,
    );
    // a diagonal step must not cut the corner of a blocked cell
    const column = cell % CELLS_PER_SIDE;
    const previousColumn = previousCell % CELLS_PER_SIDE;
    if (
      !grid[cell] ||
      !grid[previousCell - previousColumn + column] ||
      !grid[cell - column + previousColumn]
    )
      return Infinity;
    totalCost += grid[cell] as number;
    previousCell = cell;
  }
  return (totalCost * length) / stepCount / CELL;
}

/** Searches for a path and finishes the search at once. Returns null if there is none. */
export function navFind(...searchArguments: Parameters<typeof beginSearch>): Route | null {
  beginSearch(...searchArguments);
  return continueSearch(NAV_MAX) ?? null;
}
