import { gates } from '../../engine/world/gates';
import { cellRect, owned } from '../../engine/world/land';
import { frontPt, START } from '../../engine/world/landmarks';
import { tiles } from '../beds';
import { type Building, buildings, sites } from '../buildings';
import { BUILDS, footprint, isSmall } from '../catalogue';
import { block, cellUnder, grid, lineOf, lookAround, NAV, NAV_BODY, SIDE } from './grid';

type Standing = Pick<Building, 'type' | 'x' | 'z' | 'rot'>;

/** How far before a building one stands to use it, in metres. */
const STEP = 0.8;
/** On a cell to which one can walk. No ground costs so little. */
const REACHED = 1;

/** The cell on which one stands before a building, or so many quarter turns further round it. */
function cellBefore({ type, x, z, rot }: Standing, turn = 0): number {
  const { w = 0, d = 0 } = BUILDS[type] ?? {};
  const at = frontPt(x, z, rot + turn, (turn % 2 ? w : d) / 2 + STEP);
  return cellUnder(at.x, at.z);
}

const stand = (on: Uint8Array, { type, x, z, rot }: Standing) =>
  block(on, { rect: true, ...footprint(type, x, z, rot) }, NAV_BODY);

/** The ground of the farm's own land, with what is still being built. */
function ownGround(): Uint8Array {
  lookAround(true);
  const land = grid();
  for (const key of owned) {
    const { x0, x1, z0, z1 } = cellRect(key);
    for (let j = lineOf(z0); j < lineOf(z1); j++) {
      const row = SIDE * j;
      land.set(NAV.normal.subarray(row + lineOf(x0), row + lineOf(x1)), row + lineOf(x0));
    }
  }
  for (const site of sites) stand(land, site);
  return land;
}

/** Marks where one can walk to from the house. */
function walk(on: Uint8Array): void {
  const next = [cellUnder(START.x, START.z)];
  for (let k = next.pop(); k !== undefined; k = next.pop()) {
    if ((on[k] ?? 0) <= REACHED) continue;
    on[k] = REACHED;
    next.push(k - 1, k + 1, k - SIDE, k + SIDE);
  }
}

/**
 * Looks at the farm as it stands. What is returned tells whether one more building would shut a way:
 * to its own front, or to a house, a gate or a bed that can be walked to now.
 */
export function lookForWays(): (here: Standing) => boolean {
  const land = ownGround();
  const now = land.slice();
  walk(now);
  const goals = [
    // small things are used from any side
    ...[...buildings, ...sites].map((b) =>
      (isSmall(b.type) ? [0, 1, 2, 3] : [0]).map((turn) => cellBefore(b, turn)),
    ),
    ...gates.map(({ x, z, nx, nz }) => [cellUnder(x - nx, z - nz)]),
    ...[...tiles.values()].filter(({ soil }) => soil).map(({ x, z }) => [cellUnder(x, z)]),
  ].filter((cells) => cells.some((k) => now[k] === REACHED));
  const then = grid();
  return (here) => {
    const front = cellBefore(here);
    if (now[front] !== REACHED) return true;
    then.set(land);
    stand(then, here);
    walk(then);
    return ![[front], ...goals].every((cells) => cells.some((k) => then[k] === REACHED));
  };
}
