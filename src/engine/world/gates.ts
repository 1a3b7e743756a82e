import { hook } from '../core/hook';
import { isOwned } from './land';
import type { Pos } from './solid';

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

/**
 * Where a walker heads next on the way to a goal: through a gate if the farm's fence lies
 * between. `direct` when a creature finds none and must break the fence.
 */
export function navTarget(
  pos: Pos,
  gx: number,
  gz: number,
  beast = false,
): Pos & { direct?: boolean } {
  const inFarm = isOwned(pos.x, pos.z);
  if (inFarm === isOwned(gx, gz) || !gates.length) return { x: gx, z: gz };
  let g: Way | undefined;
  let best = Number.POSITIVE_INFINITY;
  for (const way of beast ? fenceWays() : gates) {
    const d = Math.hypot(way.x - pos.x, way.z - pos.z) + 0.5 * Math.hypot(way.x - gx, way.z - gz);
    if (d >= best) continue;
    best = d;
    g = way;
  }
  if (!g) return { x: gx, z: gz, direct: true };
  const side = inFarm ? -1 : 1;
  const along = Math.abs((pos.x - g.x) * g.nz - (pos.z - g.z) * g.nx);
  const across = (pos.x - g.x) * g.nx + (pos.z - g.z) * g.nz;
  // in the opening: on to the far side; else first straight before it
  const step = along < 0.9 && Math.abs(across) < 2.2 ? -2.4 * side : 1.8 * side;
  return { x: g.x + step * g.nx, z: g.z + step * g.nz };
}
