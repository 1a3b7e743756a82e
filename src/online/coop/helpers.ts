import * as v from 'valibot';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { flag, real, rows, text } from '../../engine/core/outside';
import { workers } from '../../farm/workers/worker';
import { SHARED } from './shared';

/** [x, z, facing, walking, hidden, what he does in short, his tool, what he carries, he has eaten today] */
const helper = v.tuple([
  ...([real(), real(), real(), flag, flag, text(80), text(40), text(40), flag] as const),
]);

/** Where the host's helpers were last seen, in the order of the list. */
let told: v.InferOutput<typeof helper>[] = [];

const tenth = (n: number) => Math.round(10 * n) / 10;

SHARED.wk = {
  now: () =>
    workers.map((w) => [
      ...[tenth(w.pos.x), tenth(w.pos.z), tenth(w.yaw), w.moving > 0.1 ? 1 : 0, w.hidden ? 1 : 0],
      ...[w.short, w.look, w.carryK, w.fedToday ? 1 : 0],
    ]),
  read: rows(helper),
  take: (list) => {
    told = list as typeof told;
  },
};

/** Farther than this, in metres, one is put where he is instead of going there. */
const LEAP = 6;

/** Lets a guest's helpers do what the host's do, each frame. */
export function coopWorkers(dt: number): void {
  for (const [i, w] of workers.entries()) {
    const row = told[i];
    if (!row) continue;
    const [x, z, yaw, moving, hidden, short, look, carryK, fedToday] = row;
    const k = Math.hypot(x - w.pos.x, z - w.pos.z) > LEAP ? 1 : damp(8, dt);
    w.pos.x = lerp(w.pos.x, x, k);
    w.pos.z = lerp(w.pos.z, z, k);
    w.yaw = lerpAngle(w.yaw, yaw, k);
    Object.assign(w, {
      moving: moving ? 1 : 0,
      hidden,
      short,
      look,
      carryK,
      fedToday,
      task: null,
      act: null,
    });
  }
}
