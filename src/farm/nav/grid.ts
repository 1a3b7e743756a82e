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

/** Side of a cell in metres, and how far the grid reaches from the middle of the world. */
export const CELL = 0.5;
export const EDGE = WORLD_R + 1;
/** Cells along one side. */
export const SIDE = (2 * EDGE) / CELL;

/** What it costs to step onto a cell; 0 is blocked. */
const NAV_C = { path: 4, road: 7, open: 10, bed: 24 };

/** Metres between a walker's middle and solid things, as planned: as a rule, and in narrow gaps. */
export const NAV_BODY = 0.34;
export const NAV_TIGHT = 0.18;

/** Seconds after which a change of the farm must be known. */
const AGE = 2;

export const grid = () => new Uint8Array(SIDE * SIDE);

/** The ground that walkers plan on. */
export const NAV = {
  normal: grid(),
  /** with narrow gaps, and whether it shows the farm as at the last look: few ask for it */
  tight: grid(),
  tightKnown: false,
  /** the world's rim and the road, which never change */
  base: null as Uint8Array | null,
  /** `game.time` at the last look at the farm */
  at: -Infinity,
};

/** The column of an x, or the row of a z; it may lie off the grid. */
export const lineOf = (v: number) => Math.floor((v + EDGE) / CELL);
/** The middle of a column or row, in metres. */
export const midOf = (i: number) => (i + 0.5) * CELL - EDGE;
export const inGrid = (i: number, j: number) => i >= 0 && j >= 0 && i < SIDE && j < SIDE;

/** The cell under a point, or -1 off the grid. */
export function cellUnder(x: number, z: number): number {
  const i = lineOf(x);
  const j = lineOf(z);
  return inGrid(i, j) ? SIDE * j + i : -1;
}

/** Gives each cell of a box, its edges included, the value that follows from its middle and its old one. */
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

/** A box grown by m metres to every side. */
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

/** A square of the crop grid, where nothing stands. */
const paint = (on: Uint8Array, i: number, j: number, cost: number) =>
  each(on, around(i * TILE, j * TILE, TILE / 2 - 0.01), (_x, _z, old) => old && cost);

const blockRound = (on: Uint8Array, x: number, z: number, r: number) =>
  each(on, around(x, z, r), (cx, cz, old) => ((cx - x) ** 2 + (cz - z) ** 2 < r * r ? 0 : old));

/** Nobody walks where a thing stands, or nearer to it than a body's width. */
export function block(on: Uint8Array, o: Obstacle, body: number) {
  if (!('rect' in o)) return blockRound(on, o.x, o.z, o.r + body);
  const { x0, x1, z0, z1 } = o;
  each(on, wider(o, body), (x, z, old) => {
    const dx = x - clamp(x, x0, x1);
    const dz = z - clamp(z, z0, z1);
    return dx * dx + dz * dz < body * body ? 0 : old;
  });
}

function fill(on: Uint8Array, base: Uint8Array, body: number) {
  on.set(base);
  for (const t of tiles.values()) if (t.soil) paint(on, t.i, t.j, NAV_C.bed);
  for (const key of paths) {
    const { i, j } = keyIJ(key);
    paint(on, i, j, NAV_C.path);
  }
  for (const o of navSolidsNear(0, 0, EDGE)) block(on, o, body);
}

/** Looks at the farm anew, if the last look is too old or the caller insists. */
export function lookAround(force = false): void {
  if (!force && game.time - NAV.at <= AGE && game.time >= NAV.at) return;
  NAV.base ??= baseGrid();
  NAV.at = game.time;
  NAV.tightKnown = false;
  fill(NAV.normal, NAV.base, NAV_BODY);
}

/** The ground for a walker, or for one who makes himself slim in narrow gaps. */
export function groundFor(tight: boolean) {
  lookAround();
  if (!tight) return NAV.normal;
  if (!NAV.tightKnown && NAV.base) fill(NAV.tight, NAV.base, NAV_TIGHT);
  NAV.tightKnown = true;
  return NAV.tight;
}

/** A walker may stand there. */
export function navFree(x: number, z: number): boolean {
  lookAround();
  const k = cellUnder(x, z);
  return k >= 0 && NAV.normal[k] !== 0;
}
