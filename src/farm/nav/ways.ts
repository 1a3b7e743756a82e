import { gates } from '../../engine/world/gates';
import { cellRect, owned } from '../../engine/world/land';
import { frontPt, START } from '../../engine/world/landmarks';
import { tiles } from '../beds';
import { type Building, buildings, sites } from '../buildings';
import { BUILDS, footprint, isSmall } from '../catalogue';
import { block, cellUnder, grid, lineOf, lookAround, NAV, NAV_BODY, SIDE } from './grid';

type Standing = Pick<Building, 'type' | 'x' | 'z' | 'rot'>;

/** Distance between a building and a person who uses it, in metres. */
const STEP = 0.8;
/** Value of a cell that can be reached on foot. It is lower than the cost of any ground. */
const REACHED = 1;

/** Returns the cell where a person stands to use a building: in front of it, or a number of quarter turns around it. */
function cellBefore({ type, x, z, rot }: Standing, turn = 0): number {
  const { w = 0, d = 0 } = BUILDS[type] ?? {};
  const at = frontPt(x, z, rot + turn, (turn % 2 ? w : d) / 2 + STEP);
  return cellUnder(at.x, at.z);
}

/** Blocks the cells that a building covers. */
const stand = (on: Uint8Array, { type, x, z, rot }: Standing) =>
  block(on, { rect: true, ...footprint(type, x, z, rot) }, NAV_BODY);

/** Returns the grid of the farm's own land, where construction sites are blocked, too. */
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

/** Marks the cells that can be reached on foot from the house. */
function walk(on: Uint8Array): void {
  const next = [cellUnder(START.x, START.z)];
  for (let k = next.pop(); k !== undefined; k = next.pop()) {
    if ((on[k] ?? 0) <= REACHED) continue;
    on[k] = REACHED;
    next.push(k - 1, k + 1, k - SIDE, k + SIDE);
  }
}

/**
 * Examines the farm as it is. Returns a function that tells whether one more building would block the way to its own
 * front, or to a building, gate or bed that can be reached now.
 */
export function lookForWays(): (here: Standing) => boolean {
  const land = ownGround();
  const now = land.slice();
  walk(now);
  const goals = [
    // small things can be used from any side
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
