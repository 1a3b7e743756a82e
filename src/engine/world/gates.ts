import { hook } from '../core/hook';
import { nearest } from '../core/maths';
import type { Pos } from '../core/points';
import { isOwned } from './land';

/** A way through the farm's fence: its middle, and the direction that leads out. */
export interface Way {
  x: number;
  z: number;
  nx: number;
  nz: number;
}

/** An opening of the farm's fence. Each change of the land makes new records. */
export interface Gate extends Way {}

/** One for each outer side of the farm, refilled in place. */
export const gates: Gate[] = [];

/** The ways that are open to creatures of the night. */
export const fenceWays = hook((): Way[] => gates);

/** Metres from the middle of an opening: sideways, and outwards. */
const along = (g: Way, { x, z }: Pos) => (x - g.x) * g.nz - (z - g.z) * g.nx;
const across = (g: Way, { x, z }: Pos) => (x - g.x) * g.nx + (z - g.z) * g.nz;
const inOpening = (g: Way, pos: Pos) =>
  Math.abs(along(g, pos)) < 0.9 && Math.abs(across(g, pos)) < 2.2;

/** The point lies on the inner side of that opening. */
const isBehind = (g: Way, goal: Pos) => across(g, goal) < 0;
/** How much farther an opening counts that leads away from the goal, in metres. */
const ROUND = 200;

const next = { x: 0, z: 0, direct: undefined as true | undefined };

/**
 * Where a walker heads next on the way to a goal: through a gate if the farm's fence lies
 * between. `direct` when a creature finds none and must break the fence.
 * The answer is one record, written anew by the next call.
 */
export function navTarget(pos: Pos, gx: number, gz: number, beast = false): Readonly<typeof next> {
  next.x = gx;
  next.z = gz;
  next.direct = undefined;
  const inFarm = isOwned(pos.x, pos.z);
  if (!gates.length) return next;
  if (inFarm === isOwned(gx, gz)) {
    if (!inFarm) roundThePost(beast ? fenceWays() : gates, pos);
    return next;
  }
  // who leaves the land must not be led back in on his way round it
  const beyond = inFarm ? 1 : 0.5;
  const goal = { x: gx, z: gz };
  const far = (way: Way) =>
    Math.hypot(way.x - pos.x, way.z - pos.z) +
    beyond * Math.hypot(way.x - gx, way.z - gz) +
    (inFarm === isBehind(way, goal) ? ROUND : 0);
  const g = nearest(beast ? fenceWays() : gates, far);
  if (!g) {
    next.direct = true;
    return next;
  }
  const side = inFarm ? -1 : 1;
  // in the opening: on to the far side; else first straight before it
  const step = inOpening(g, pos) ? -2.4 * side : 1.8 * side;
  next.x = g.x + step * g.nx;
  next.z = g.z + step * g.nz;
  return next;
}

/**
 * Who stands in an opening, and whose goal lies behind the fence, goes in if another opening leads
 * out to it. Else he must not be drawn back in.
 */
function roundThePost(ways: readonly Way[], pos: Pos): void {
  const g = ways.find((way) => inOpening(way, pos));
  if (!g || across(g, next) >= across(g, pos)) return;
  if (isBehind(g, next) && ways.some((way) => !isBehind(way, next))) {
    next.x = g.x - 2.4 * g.nx;
    next.z = g.z - 2.4 * g.nz;
    return;
  }
  const aside = along(g, next) < 0 ? -2.4 : 2.4;
  next.x = g.x + 2.4 * g.nx + aside * g.nz;
  next.z = g.z + 2.4 * g.nz - aside * g.nx;
}
