import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { CELL, cellUnder, EDGE, groundFor, inGrid, lineOf, midOf, NAV, SIDE } from './grid';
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
const ASIDE = 3;
/** Maximum length of a straightened section of a path, in cells. */
const AHEAD = 28;
/** How much longer a diagonal step is than a straight one. */
const SLANT = 0.414;

/** The current search (A*). */
export const work = {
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

const memory = (cells: number) => ({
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
let mem = memory(0);

/** Adds a cell to the heap. */
function push(cell: number, hope: number) {
  const { heap, hope: f } = mem;
  let at = work.size++;
  while (at > 0) {
    const up = (at - 1) >> 1;
    if (!((f[up] as number) > hope)) break;
    heap[at] = heap[up] as number;
    f[at] = f[up] as number;
    at = up;
  }
  heap[at] = cell;
  f[at] = hope;
}

/** Removes the most promising cell from the heap and returns it. */
function pop(): number {
  const { heap, hope: f } = mem;
  const top = heap[0] as number;
  const end = --work.size;
  const cell = heap[end] as number;
  const hope = f[end] as number;
  let at = 0;
  for (;;) {
    let down = 2 * at + 1;
    if (down >= end) break;
    if (down + 1 < end && (f[down + 1] as number) < (f[down] as number)) down++;
    if (!((f[down] as number) < hope)) break;
    heap[at] = heap[down] as number;
    f[at] = f[down] as number;
    at = down;
  }
  heap[at] = cell;
  f[at] = hope;
  return top;
}

/** Estimates the cost of the rest of the path. Only stone paths can be cheaper. */
function guess(i: number, j: number): number {
  const dx = Math.abs(i - ((work.gx + EDGE) / CELL - 0.5));
  const dz = Math.abs(j - ((work.gz + EDGE) / CELL - 0.5));
  const d = Math.max(dx, dz) + SLANT * Math.min(dx, dz) - work.arrive / CELL;
  return d > 0 ? 6 * d : 0;
}

/**
 * Returns the free cell from which a walker at (px, pz) starts: its own, or else the nearest one that it can reach in a
 * straight line, so that a walker pressed against a fence doesn't jump over it. Returns -1 if all cells nearby are
 * blocked.
 */
export function navNearFree(k: number, rad: number, px?: number, pz?: number): number {
  if (k < 0 || work.grid[k]) return k;
  const i = k % SIDE;
  const j = (k - i) / SIDE;
  const free: { cell: number; d: number }[] = [];
  for (let dj = -rad; dj <= rad; dj++) {
    for (let di = -rad; di <= rad; di++) {
      if (!inGrid(i + di, j + dj)) continue;
      const cell = k + SIDE * dj + di;
      if (work.grid[cell]) free.push({ cell, d: di * di + dj * dj });
    }
  }
  free.sort((a, b) => a.d - b.d);
  const first = free[0]?.cell ?? -1;
  if (px === undefined || pz === undefined) return first;
  const solids = navSolidsNear(px, pz, rad * CELL + 1);
  const open = ({ cell }: { cell: number }) =>
    navSegClear(px, pz, midOf(cell % SIDE), midOf(Math.floor(cell / SIDE)), solids);
  return free.find(open)?.cell ?? first;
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
  const grid = groundFor(tight);
  if (!mem.cost.length) mem = memory(SIDE * SIDE);
  const own = cellUnder(sx, sz);
  set(work, { grid, gx, gz, arrive });
  set(work, { seen: 0, size: 0, beyond: 0, known: 0, open: false });
  work.n++;
  const start = navNearFree(own, ASIDE, sx, sz);
  work.aside = start !== own;
  if (start >= 0) reach(start, -1, 0);
  for (let j = lineOf(gz - arrive); j <= lineOf(gz + arrive); j++) {
    for (let i = lineOf(gx - arrive); i <= lineOf(gx + arrive); i++) {
      if (inGrid(i, j) && within(i, j)) widen(SIDE * j + i);
    }
  }
  return work.n;
}

/** Adds a cell to those connected to the goal, if it is free. */
function widen(cell: number) {
  const { grid, n } = work;
  if (!grid[cell] || mem.sided[cell] === n) return;
  mem.sided[cell] = n;
  mem.side[work.beyond++] = cell;
  if (mem.reached[cell] === n) work.open = true;
}

/**
 * Checks one more cell around the goal. Returns true if the goal is enclosed. A search into a closed pen thus ends
 * after a few cells, instead of visiting the whole world.
 */
function shutIn(): boolean {
  if (work.open) return false;
  if (work.known === work.beyond) return true;
  const cell = mem.side[work.known++] as number;
  widen(cell - 1);
  widen(cell + 1);
  widen(cell - SIDE);
  widen(cell + SIDE);
  return false;
}

/** True if a cell is close enough to the goal. */
const within = (i: number, j: number) =>
  (midOf(i) - work.gx) ** 2 + (midOf(j) - work.gz) ** 2 <= work.arrive ** 2;

/** Stores how a cell was reached, and adds the cell to the heap. */
function reach(cell: number, from: number, cost: number) {
  mem.reached[cell] = work.n;
  mem.cost[cell] = cost;
  mem.from[cell] = from;
  const i = cell % SIDE;
  push(cell, cost + guess(i, (cell - i) / SIDE));
}

/**
 * Continues the search for some cells. Returns the path, null if there is none, or undefined if the search isn't
 * finished.
 */
export function goOnSearching(cells: number): Route | null | undefined {
  const { done } = mem;
  const { n } = work;
  const until = Math.min(NAV_MAX, work.seen + cells);
  while (work.size > 0 && work.seen < until) {
    if (shutIn()) return null;
    const cell = pop();
    if (done[cell] === n) continue;
    done[cell] = n;
    work.seen++;
    const i = cell % SIDE;
    const j = (cell - i) / SIDE;
    if (within(i, j)) return routeTo(cell);
    if (!spread(cell)) return null;
  }
  return work.size > 0 && work.seen < NAV_MAX ? undefined : null;
}

/** Reaches a cell's neighbours, without cutting corners. Returns false if the heap is full. */
function spread(cell: number): boolean {
  const { grid, n } = work;
  const { cost, reached, done } = mem;
  const sofar = cost[cell] as number;
  for (let dj = -1; dj <= 1; dj++) {
    for (let di = -1; di <= 1; di++) {
      // the edge of the world is blocked, so a free cell has neighbours on all sides
      const next = cell + SIDE * dj + di;
      if (!grid[next] || done[next] === n) continue;
      const slant = di !== 0 && dj !== 0;
      if (slant && !(grid[cell + di] && grid[cell + SIDE * dj])) continue;
      const step = grid[next] as number;
      const sum = Math.fround(sofar + step * (slant ? 1 + SLANT : 1));
      if (reached[next] === n && (cost[next] as number) <= sum) continue;
      if (work.size >= mem.heap.length) return false;
      reach(next, cell, sum);
    }
  }
  return true;
}

// --- from cells to a natural path ---

function routeTo(goal: number): Route {
  const cells: number[] = [];
  for (let k = goal; k >= 0; k = mem.from[k] as number) cells.push(k);
  return { pts: navSmooth(cells.reverse()), aside: work.aside };
}

/** Replaces sections of the path with straight lines where these don't cost more. Returns the points that remain. */
function navSmooth(cells: number[]): Pos[] {
  const spot = (k: number) => ({ x: midOf(k % SIDE), z: midOf(Math.floor(k / SIDE)) });
  const at = (i: number) => cells[i] as number;
  const cost = (i: number) => mem.cost[at(i)] as number;
  const last = cells.length - 1;
  const pts = [spot(at(0))];
  for (let i = 0; i < last; ) {
    let j = Math.min(last, i + AHEAD);
    while (j > i + 1 && lineCost(spot(at(i)), spot(at(j))) > (cost(j) - cost(i)) * 1.03 + 1) j--;
    pts.push(spot(at(j)));
    i = j;
  }
  return pts;
}

/** Returns the cost of a straight line; Infinity if an obstacle is in the way. */
function lineCost(a: Pos, b: Pos): number {
  const { grid } = work;
  const long = Math.hypot(b.x - a.x, b.z - a.z);
  const steps = Math.max(1, Math.ceil(long / 0.2));
  let before = cellUnder(a.x, a.z);
  let sum = 0;
  for (let s = 1; s <= steps; s++) {
    const cell = cellUnder(a.x + ((b.x - a.x) * s) / steps, a.z + ((b.z - a.z) * s) / steps);
    // a diagonal step must not cut the corner of a blocked cell either
    const i = cell % SIDE;
    const pi = before % SIDE;
    if (!grid[cell] || !grid[before - pi + i] || !grid[cell - i + pi]) return Infinity;
    sum += grid[cell] as number;
    before = cell;
  }
  return (sum * long) / steps / CELL;
}

/** Searches a path in one go. Returns null if there is none. */
export function navFind(...search: Parameters<typeof beginSearch>): Route | null {
  beginSearch(...search);
  return goOnSearching(NAV_MAX) ?? null;
}
