import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { rockRadius, rocks } from '../../engine/world/rocks';
import {
  buildObs,
  type Circle,
  fenceObs,
  type Obstacle,
  obstacles,
} from '../../engine/world/solid';
import { treeRadius, trees } from '../../engine/world/trees';

/** Radius of the body that `navSegClear` moves, in metres. */
const SLIM = 0.2;

/** Returns the obstacles within about R metres of a point, including trees and rocks. */
export function navSolidsNear(x: number, z: number, R: number): Obstacle[] {
  const touches = (o: Obstacle) =>
    'rect' in o
      ? o.x0 < x + R && o.x1 > x - R && o.z0 < z + R && o.z1 > z - R
      : Math.abs(o.x - x) < R + o.r && Math.abs(o.z - z) < R + o.r;
  const found: Obstacle[] = [];
  for (const o of obstacles) if (!o.broken && touches(o)) found.push(o);
  // broken pieces of the farm's fence count, too: people use the gates
  for (const o of fenceObs) if (touches(o)) found.push(o);
  for (const o of buildObs) if (!o.broken && touches(o)) found.push(o);
  const close = (o: Pos) => Math.abs(o.x - x) < R + 1 && Math.abs(o.z - z) < R + 1;
  const round = (o: Pos, r: number): Circle => ({ x: o.x, z: o.z, r });
  for (const t of trees) {
    if (t.reach && t.stage !== 'gone' && close(t)) found.push(round(t, treeRadius(t)));
  }
  for (const k of rocks) if (k.stage !== 'gone' && close(k)) found.push(round(k, rockRadius(k)));
  return found;
}

/** Returns the distance from a point to the edge of an obstacle, in metres; 0 or less inside it. */
export const gap = (x: number, z: number, o: Obstacle) =>
  'rect' in o
    ? Math.hypot(x - clamp(x, o.x0, o.x1), z - clamp(z, o.z0, o.z1))
    : Math.hypot(x - o.x, z - o.z) - o.r;

/** True if a slim body can move straight from a to b without touching an obstacle of the list. */
export function navSegClear(
  ax: number,
  az: number,
  bx: number,
  bz: number,
  list: readonly Obstacle[],
): boolean {
  const n = Math.max(1, Math.ceil(Math.hypot(bx - ax, bz - az) / 0.1));
  for (let k = 1; k <= n; k++) {
    const x = ax + ((bx - ax) * k) / n;
    const z = az + ((bz - az) * k) / n;
    if (list.some((o) => gap(x, z, o) < SLIM)) return false;
  }
  return true;
}
