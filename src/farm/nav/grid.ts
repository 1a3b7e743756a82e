import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import type { Rect } from '../../engine/world/land';
import { TILE, WORLD_R } from '../../engine/world/landmarks';
import { PATHS, pathDist } from '../../engine/world/roads';
import type { Obstacle } from '../../engine/world/solid';
import { keyIJ, tiles } from '../beds';
import { around } from '../building/space';
import { paths } from '../buildings';
import { navSolidsNear } from './solids';

/** Side of a cell, in metres. */
export const CELL = 0.5;
/** Distance from the centre of the world to the edge of the grid, in metres. */
export const EDGE = WORLD_R + 1;
/** Number of cells along one side of the grid. */
export const SIDE = (2 * EDGE) / CELL;

/** Cost of stepping onto a cell. 0 means that it is blocked. */
const NAV_C = { path: 4, road: 7, open: 10, bed: 24 };

/** Distance in metres that a path keeps from obstacles. */
export const NAV_BODY = 0.34;
/** The same in narrow gaps. */
export const NAV_TIGHT = 0.18;

/** Age in seconds at which the grid is updated from the farm. */
const AGE = 2;

/** Creates an empty grid. */
export const grid = () => new Uint8Array(SIDE * SIDE);

/** The grids on which paths are planned. */
export const NAV = {
  normal: grid(),
  /** the same with narrow gaps open */
  tight: grid(),
  /** whether `tight` is up to date; it is rarely needed, so it is updated on demand */
  tightKnown: false,
  /** the parts that never change: the edge of the world, and the roads */
  base: null as Uint8Array | null,
  /** `game.time` of the last update */
  at: -Infinity,
};

/** Returns the column of an x, or the row of a z. It may lie outside the grid. */
export const lineOf = (v: number) => Math.floor((v + EDGE) / CELL);
/** Returns the centre of a column or row, in metres. */
export const midOf = (i: number) => (i + 0.5) * CELL - EDGE;
export const inGrid = (i: number, j: number) => i >= 0 && j >= 0 && i < SIDE && j < SIDE;

/** Returns the index of the cell at a point, or -1 outside the grid. */
export function cellUnder(x: number, z: number): number {
  const i = lineOf(x);
  const j = lineOf(z);
  return inGrid(i, j) ? SIDE * j + i : -1;
}

/** Sets each cell of a rectangle to the result of `next`, which gets the cell's centre and its old value. */
function each(
  on: Uint8Array,
  { x0, x1, z0, z1 }: Rect,
  next: (x: number, z: number, old: number) => number,
) {
  const i1 = Math.min(SIDE - 1, lineOf(x1));
  const j1 = Math.min(SIDE - 1, lineOf(z1));
  for (let j = Math.max(0, lineOf(z0)); j <= j1; j++) {
    for (let i = Math.max(0, lineOf(x0)); i <= i1; i++) {
      const k = SIDE * j + i;
      on[k] = next(midOf(i), midOf(j), on[k] as number);
    }
  }
}

/** Returns a rectangle that is extended by m metres on each side. */
const wider = ({ x0, x1, z0, z1 }: Rect, m: number): Rect => ({
  x0: x0 - m,
  x1: x1 + m,
  z0: z0 - m,
  z1: z1 + m,
});

function baseGrid(): Uint8Array {
  const base = grid().fill(NAV_C.open);
  for (const [ax, az, bx, bz] of PATHS) {
    const x0 = Math.min(ax, bx);
    const x1 = Math.max(ax, bx);
    const z0 = Math.min(az, bz);
    const z1 = Math.max(az, bz);
    each(base, wider({ x0, x1, z0, z1 }, 1), (x, z, old) =>
      pathDist(x, z, PATHS) < 0.9 ? NAV_C.road : old,
    );
  }
  const rim = (WORLD_R - 0.4) ** 2;
  each(base, around(0, 0, EDGE), (x, z, old) => (x * x + z * z > rim ? 0 : old));
  return base;
}

/** Sets the cost of a square of the crop grid, except for blocked cells. */
const paint = (on: Uint8Array, i: number, j: number, cost: number) =>
  each(on, around(i * TILE, j * TILE, TILE / 2 - 0.01), (_x, _z, old) => old && cost);

/** Blocks the cells within r metres of a point. */
const blockRound = (on: Uint8Array, x: number, z: number, r: number) =>
  each(on, around(x, z, r), (cx, cz, old) => ((cx - x) ** 2 + (cz - z) ** 2 < r * r ? 0 : old));

/** Blocks the cells that an obstacle covers, and those within `body` metres of it. */
export function block(on: Uint8Array, o: Obstacle, body: number) {
  if (!('rect' in o)) return blockRound(on, o.x, o.z, o.r + body);
  const { x0, x1, z0, z1 } = o;
  each(on, wider(o, body), (x, z, old) => {
    const dx = x - clamp(x, x0, x1);
    const dz = z - clamp(z, z0, z1);
    return dx * dx + dz * dz < body * body ? 0 : old;
  });
}

/** Updates a grid from the farm's beds, stone paths and obstacles. */
function fill(on: Uint8Array, base: Uint8Array, body: number) {
  on.set(base);
  for (const t of tiles.values()) if (t.soil) paint(on, t.i, t.j, NAV_C.bed);
  for (const key of paths) {
    const { i, j } = keyIJ(key);
    paint(on, i, j, NAV_C.path);
  }
  for (const o of navSolidsNear(0, 0, EDGE)) block(on, o, body);
}

/** Updates the grid from the farm if it is too old, or in any case with `force`. */
export function lookAround(force = false): void {
  if (!force && game.time - NAV.at <= AGE && game.time >= NAV.at) return;
  NAV.base ??= baseGrid();
  NAV.at = game.time;
  NAV.tightKnown = false;
  fill(NAV.normal, NAV.base, NAV_BODY);
}

/** Returns the grid, up to date, with narrow gaps open or closed. */
export function groundFor(tight: boolean) {
  lookAround();
  if (!tight) return NAV.normal;
  if (!NAV.tightKnown && NAV.base) fill(NAV.tight, NAV.base, NAV_TIGHT);
  NAV.tightKnown = true;
  return NAV.tight;
}

/** True if a walker can stand at a point. */
export function navFree(x: number, z: number): boolean {
  lookAround();
  const k = cellUnder(x, z);
  return k >= 0 && NAV.normal[k] !== 0;
}
