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
  if (inFarm === isOwned(gx, gz) || !gates.length) return next;
  const far = (way: Way) =>
    Math.hypot(way.x - pos.x, way.z - pos.z) + 0.5 * Math.hypot(way.x - gx, way.z - gz);
  const g = nearest(beast ? fenceWays() : gates, far);
  if (!g) {
    next.direct = true;
    return next;
  }
  const side = inFarm ? -1 : 1;
  const along = Math.abs((pos.x - g.x) * g.nz - (pos.z - g.z) * g.nx);
  const across = (pos.x - g.x) * g.nx + (pos.z - g.z) * g.nz;
  // in the opening: on to the far side; else first straight before it
  const step = along < 0.9 && Math.abs(across) < 2.2 ? -2.4 * side : 1.8 * side;
  next.x = g.x + step * g.nx;
  next.z = g.z + step * g.nz;
  return next;
}
