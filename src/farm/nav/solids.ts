import type { Pos } from '../../engine/core/points';
import { rocks } from '../../engine/world/rocks';
import {
  buildObs,
  type Circle,
  fenceObs,
  type Obstacle,
  obstacles,
  pushCircle,
  pushRect,
} from '../../engine/world/solid';
import { treeRadius, trees } from '../../engine/world/trees';

/** A body that is sent to a standing point, in metres. */
const SLIM = 0.2;

/** What stands within about R metres of a point, trees and rocks included. */
export function navSolidsNear(x: number, z: number, R: number): Obstacle[] {
  const touches = (o: Obstacle) =>
    'rect' in o
      ? o.x0 < x + R && o.x1 > x - R && o.z0 < z + R && o.z1 > z - R
      : Math.abs(o.x - x) < R + o.r && Math.abs(o.z - z) < R + o.r;
  const found = [...obstacles, ...fenceObs, ...buildObs.filter((o) => !o.broken)].filter(touches);
  const close = (o: Pos) => Math.abs(o.x - x) < R + 1 && Math.abs(o.z - z) < R + 1;
  const round = (o: Pos, r: number): Circle => ({ x: o.x, z: o.z, r });
  for (const t of trees) {
    if (t.reach && t.stage !== 'gone' && close(t)) found.push(round(t, treeRadius(t)));
  }
  for (const k of rocks) if (k.stage !== 'gone' && close(k)) found.push(round(k, 0.75 * k.s));
  return found;
}

const body: Pos = { x: 0, z: 0 };

function touching(x: number, z: number, o: Obstacle): boolean {
  body.x = x;
  body.z = z;
  if ('rect' in o) pushRect(body, SLIM, o);
  else pushCircle(body, SLIM, o.x, o.z, o.r);
  return body.x !== x || body.z !== z;
}
