import { hook } from '../../engine/core/hook';
import { over, type Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { POND } from '../../engine/world/pond';
import { spotOf } from '../../engine/world/spots';
import { itemName } from '../items';
import { farmText } from '../news';
import { load, wBagFull } from './goods';
import type { Reason, Worker, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { isFree, TASKS } from './tasks';

/** Returns a random fish that can be caught now, by its item; null if there is none. */
export const pickFish = hook((): string | null => null);

/** Places for workers on the pier, in metres from its middle. */
const PLACES = [0, 1.3, -1.3];

/** Distance in metres from a worker to the float, which must land beyond the pier. */
const CAST = 3.9;
/** Returns the position of a worker's float. */
const floatOf = ({ pos, yaw }: Worker): Pos => ({
  x: pos.x + CAST * Math.sin(yaw),
  z: pos.z + CAST * Math.cos(yaw),
});

TASKS.pescar = {
  going: ['Indo pescar no lago', 'Indo pescar'],
  doing: ['Pescando', 'Pescando'],
  tool: 'vara',
  toolAtWork: true,
  time: () => between(20, 32),
  faces: () => POND,
  valid: (_place, w) => w.job === 'pesca' && !wBagFull(w),
  work: (_place, w) => {
    const fish = pickFish();
    if (!fish) return true;
    load(w, fish, 1);
    burst(over(floatOf(w), 0.2), 0xbfe6f5, 10, 1.6, 3, 0.5);
    farmText(w.pos, 2.2, `+1 ${itemName(fish)}`, 'info');
    return true;
  },
};

JOB_INFO.pesca.there = () => spotOf('pesca') !== undefined;
JOB_INFO.pesca.pick = (w): WorkerTask | Reason => {
  const pier = spotOf('pesca');
  if (!pier) return { status: 'Sem lago', short: 'Sem lago', warn: true };
  for (const [n, dz] of PLACES.entries()) {
    const ref = `pesca:${n}`;
    if (isFree(w, ref)) return { kind: 'pescar', ref, x: pier.x, z: pier.z + dz, arrive: 0.45 };
  }
  return { status: 'O píer está cheio', short: 'Píer cheio', warn: true };
};

/** Draws ripples around the float: now and then, and more often just before a fish bites. */
export function fishFx(w: Worker, dt: number): void {
  if (!w.act) return;
  const left = w.act.dur - w.act.t;
  w.fishT -= dt;
  if (w.fishT > 0 && left > 0.6) return;
  const soon = left < 2;
  w.fishT = soon ? 0.25 : between(2, 4.5);
  ringFx(over(floatOf(w), 0), 0xe6f6ff, 0.1, soon ? 0.7 : 0.45, 0.9, 0.5);
}
