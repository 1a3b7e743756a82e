import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import {
  CELL,
  CELLS_PER_SIDE,
  cellAtPoint,
  cellCentre,
  cellIndex,
  GRID_EDGE,
  gridFor,
  isInGrid,
  NAV,
} from './grid';
import { navSegClear, navSolidsNear } from './solids';

/** A path to a goal. */
export interface Route {
  pts: Pos[];
  /** the path begins in a free cell beside the walker, who stands too close to an obstacle */
  aside: boolean;
}

/** Maximum number of cells that one search visits. */
const NAV_MAX = 60000;
/** Distance in cells within which a walker in a blocked cell looks for a free one. */
const FREE_CELL_RADIUS = 3;
/** Maximum length of a straightened section of a path, in cells. */
const MAX_STRAIGHT_CELLS = 28;
/** How much longer a diagonal step is than a straight one. */
const DIAGONAL_EXTRA = 0.414;

/** The current search (A*). */
export const currentSearch = {
  /** its number; marks with other numbers in `memory` are ignored */
  n: 0,
  grid: NAV.normal,
  /** the path begins beside the walker's own cell */
  aside: false,
  gx: 0,
  gz: 0,
  arrive: 0,
  /** number of cells visited so far */
  seen: 0,
  /** number of entries in the heap */
  size: 0,
  /** number of cells known to be connected to the goal */
  beyond: 0,
  /** number of those whose neighbours have been checked */
  known: 0,
  /** the walker's cell is connected to the goal */
  open: false,
};

const allocateMemory = (cells: number) => ({
  /** lowest cost from the start so far */
  cost: new Float32Array(cells),
  /** the previous cell on the path */
  from: new Int32Array(cells),
  /** number of the search that last reached the cell */
  reached: new Uint32Array(cells),
  /** number of the search that last finished with the cell */
  done: new Uint32Array(cells),
  /** cells to visit, as a binary heap with the lowest `hope` on top */
  heap: new Int32Array(2 * cells),
  /** estimated cost of a path through each cell of the heap */
  hope: new Float32Array(2 * cells),
  /** cells known to be connected to the goal */
  side: new Int32Array(cells),
  /** number of the search that last found the cell connected to its goal */
  sided: new Uint32Array(cells),
});
/** Memory that all searches share. It is allocated at the first one. */
let memory = allocateMemory(0);

/** Adds a cell to the heap. */
function pushToHeap(cell: number, hope: number) {
  const { heap, hope: hopes } = memory;
  let at = currentSearch.size++;
  while (at > 0) {
    const parent = (at - 1) >> 1;
    if (!((hopes[parent] as number) > hope)) break;
    heap[at] = heap[parent] as number;
    hopes[at] = hopes[parent] as number;
    at = parent;
  }
  heap[at] = cell;
  hopes[at] = hope;
}

/** Removes the most promising cell from the heap and returns it. */
function popFromHeap(): number {
  const { heap, hope: hopes } = memory;
  const top = heap[0] as number;
  const end = --currentSearch.size;
  const cell = heap[end] as number;
  const hope = hopes[end] as number;
  let at = 0;
  for (;;) {
    let child = 2 * at + 1;
    if (child >= end) break;
    if (child + 1 < end && (hopes[child + 1] as number) < (hopes[child] as number)) child++;
    if (!((hopes[child] as number) < hope)) break;
    heap[at] = heap[child] as number;
    hopes[at] = hopes[child] as number;
    at = child;
  }
  heap[at] = cell;
  hopes[at] = hope;
  return top;
}

/** Estimates the cost of the rest of the path. Only stone paths can be cheaper. */
function estimateRest(i: number, j: number): number {
  const dx = Math.abs(i - ((currentSearch.gx + GRID_EDGE) / CELL - 0.5));
  const dz = Math.abs(j - ((currentSearch.gz + GRID_EDGE) / CELL - 0.5));
  const distance =
    Math.max(dx, dz) + DIAGONAL_EXTRA * Math.min(dx, dz) - currentSearch.arrive / CELL;
  return distance > 0 ? 6 * distance : 0;
}

/**
 * Returns the free cell from which a walker at (px, pz) starts: its own, or else the nearest one that it can reach in a
 * straight line, so that a walker pressed against a fence doesn't jump over it. Returns -1 if all cells nearby are
 * blocked.
 */
export function navNearFree(k: number, radius: number, px?: number, pz?: number): number {
  if (k < 0 || currentSearch.grid[k]) return k;
  const i = k % CELLS_PER_SIDE;
  const j = (k - i) / CELLS_PER_SIDE;
  const free: { cell: number; d: number }[] = [];
  for (let dj = -radius; dj <= radius; dj++) {
    for (let di = -radius; di <= radius; di++) {
      if (!isInGrid(i + di, j + dj)) continue;
      const cell = k + CELLS_PER_SIDE * dj + di;
      if (currentSearch.grid[cell]) free.push({ cell, d: di * di + dj * dj });
    }
  }
  free.sort((a, b) => a.d - b.d);
  const first = free[0]?.cell ?? -1;
  if (px === undefined || pz === undefined) return first;
  const solids = navSolidsNear(px, pz, radius * CELL + 1);
  const isReachable = ({ cell }: { cell: number }) =>
    navSegClear(
      px,
      pz,
      cellCentre(cell % CELLS_PER_SIDE),
      cellCentre(Math.floor(cell / CELLS_PER_SIDE)),
      solids,
    );
  return free.find(isReachable)?.cell ?? first;
}

/**
 * Starts a search for a path from s to within `arrive` metres of g, and returns its number. `tight` allows narrow gaps.
 * The new search replaces the previous one.
 */
export function beginSearch(
  sx: number,
  sz: number,
  gx: number,
  gz: number,
  arrive: number,
  tight = false,
): number {
  const grid = gridFor(tight);
  if (!memory.cost.length) memory = allocateMemory(CELLS_PER_SIDE * CELLS_PER_SIDE);
  const ownCell = cellAtPoint(sx, sz);
  set(currentSearch, { grid, gx, gz, arrive });
  set(currentSearch, { seen: 0, size: 0, beyond: 0, known: 0, open: false });
  currentSearch.n++;
  const start = navNearFree(ownCell, FREE_CELL_RADIUS, sx, sz);
  currentSearch.aside = start !== ownCell;
  if (start >= 0) reachCell(start, -1, 0);
  for (let j = cellIndex(gz - arrive); j <= cellIndex(gz + arrive); j++) {
    for (let i = cellIndex(gx - arrive); i <= cellIndex(gx + arrive); i++) {
      if (isInGrid(i, j) && isNearGoal(i, j)) connectCell(CELLS_PER_SIDE * j + i);
    }
  }
  return currentSearch.n;
}

/** Adds a cell to those connected to the goal, if it is free. */
function connectCell(cell: number) {
  const { grid, n } = currentSearch;
  if (!grid[cell] || memory.sided[cell] === n) return;
  memory.sided[cell] = n;
  memory.side[currentSearch.beyond++] = cell;
  if (memory.reached[cell] === n) currentSearch.open = true;
}

/**
 * Checks one more cell around the goal. Returns true if the goal is enclosed. A search into a closed pen thus ends
 * after a few cells, instead of visiting the whole world.
 */
function isGoalEnclosed(): boolean {
  if (currentSearch.open) return false;
  if (currentSearch.known === currentSearch.beyond) return true;
  const cell = memory.side[currentSearch.known++] as number;
  connectCell(cell - 1);
  connectCell(cell + 1);
  connectCell(cell - CELLS_PER_SIDE);
  connectCell(cell + CELLS_PER_SIDE);
  return false;
}

/** True if a cell is close enough to the goal. */
const isNearGoal = (i: number, j: number) =>
  (cellCentre(i) - currentSearch.gx) ** 2 + (cellCentre(j) - currentSearch.gz) ** 2 <=
  currentSearch.arrive ** 2;

/** Stores how a cell was reached, and adds the cell to the heap. */
function reachCell(cell: number, from: number, cost: number) {
  memory.reached[cell] = currentSearch.n;
  memory.cost[cell] = cost;
  memory.from[cell] = from;
  const i = cell % CELLS_PER_SIDE;
  pushToHeap(cell, cost + estimateRest(i, (cell - i) / CELLS_PER_SIDE));
}

/**
 * Continues the search for some cells. Returns the path, null if there is none, or undefined if the search isn't
 * finished.
 */
export function continueSearch(cells: number): Route | null | undefined {
  const { done } = memory;
  const { n } = currentSearch;
  const until = Math.min(NAV_MAX, currentSearch.seen + cells);
  while (currentSearch.size > 0 && currentSearch.seen < until) {
    if (isGoalEnclosed()) return null;
    const cell = popFromHeap();
    if (done[cell] === n) continue;
    done[cell] = n;
    currentSearch.seen++;
    const i = cell % CELLS_PER_SIDE;
    const j = (cell - i) / CELLS_PER_SIDE;
    if (isNearGoal(i, j)) return routeTo(cell);
    if (!reachNeighbours(cell)) return null;
  }
  return currentSearch.size > 0 && currentSearch.seen < NAV_MAX ? undefined : null;
}

/** Reaches a cell's neighbours, without cutting corners. Returns false if the heap is full. */
function reachNeighbours(cell: number): boolean {
  const { grid, n } = currentSearch;
  const { cost, reached, done } = memory;
  const costSoFar = cost[cell] as number;
  for (let dj = -1; dj <= 1; dj++) {
    for (let di = -1; di <= 1; di++) {
      // the edge of the world is blocked, so a free cell has neighbours on all sides
      const next = cell + CELLS_PER_SIDE * dj + di;
      if (!grid[next] || done[next] === n) continue;
      const isDiagonal = di !== 0 && dj !== 0;
      if (isDiagonal && !(grid[cell + di] && grid[cell + CELLS_PER_SIDE * dj])) continue;
      const step = grid[next] as number;
      const total = Math.fround(costSoFar + step * (isDiagonal ? 1 + DIAGONAL_EXTRA : 1));
      if (reached[next] === n && (cost[next] as number) <= total) continue;
      if (currentSearch.size >= memory.heap.length) return false;
      reachCell(next, cell, total);
    }
  }
  return true;
}

// --- from cells to a natural path ---

function routeTo(goal: number): Route {
  const cells: number[] = [];
  for (let k = goal; k >= 0; k = memory.from[k] as number) cells.push(k);
  return { pts: navSmooth(cells.reverse()), aside: currentSearch.aside };
}

/** Replaces sections of the path with straight lines where these don't cost more. Returns the points that remain. */
function navSmooth(cells: number[]): Pos[] {
  const spot = (k: number) => ({
    x: cellCentre(k % CELLS_PER_SIDE),
    z: cellCentre(Math.floor(k / CELLS_PER_SIDE)),
  });
  const at = (i: number) => cells[i] as number;
  const cost = (i: number) => memory.cost[at(i)] as number;
  const last = cells.length - 1;
  const pts = [spot(at(0))];
  for (let i = 0; i < last; ) {
    let j = Math.min(last, i + MAX_STRAIGHT_CELLS);
    while (j > i + 1 && lineCost(spot(at(i)), spot(at(j))) > (cost(j) - cost(i)) * 1.03 + 1) j--;
    pts.push(spot(at(j)));
    i = j;
  }
  return pts;
}

/** Returns the cost of a straight line; Infinity if an obstacle is in the way. */
function lineCost(a: Pos, b: Pos): number {
  const { grid } = currentSearch;
  const length = Math.hypot(b.x - a.x, b.z - a.z);
  const steps = Math.max(1, Math.ceil(length / 0.2));
  let before = cellAtPoint(a.x, a.z);
  let total = 0;
  for (let s = 1; s <= steps; s++) {
    const cell = cellAtPoint(a.x + ((b.x - a.x) * s) / steps, a.z + ((b.z - a.z) * s) / steps);
    // a diagonal step must not cut the corner of a blocked cell either
    const i = cell % CELLS_PER_SIDE;
    const pi = before % CELLS_PER_SIDE;
    if (!grid[cell] || !grid[before - pi + i] || !grid[cell - i + pi]) return Infinity;
    total += grid[cell] as number;
    before = cell;
  }
  return (total * length) / steps / CELL;
}

/** Searches a path in one go. Returns null if there is none. */
export function navFind(...search: Parameters<typeof beginSearch>): Route | null {
  beginSearch(...search);
  return continueSearch(NAV_MAX) ?? null;
}
