import * as v from 'valibot';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { flag, real, rows, text } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { SHARED } from '../../farm/shared';
import type { Worker } from '../../farm/workers/helper';
import { workers } from '../../farm/workers/worker';

/** A helper as the host sees him. */
const helper = v.tuple([
  // where he is, his facing, whether he walks
  real(),
  real(),
  real(),
  flag,
  // nobody sees him; he is at home; he has eaten today
  flag,
  flag,
  flag,
  // his tool and what he carries; what he does or lacks, in short and whole; the player must help
  text(40),
  text(40),
  text(80),
  text(200),
  flag,
  // his task, and the seconds of the action under way; 0 when none is
  text(20),
  real(0),
]);

/** Where the host's helpers were last seen, in the order of the list. */
let told: v.InferOutput<typeof helper>[] = [];

const tenth = (n: number) => Math.round(10 * n) / 10;
const bit = (on: boolean) => (on ? 1 : 0);

SHARED.wk = {
  now: () =>
    workers.map((w) => [
      tenth(w.pos.x),
      tenth(w.pos.z),
      tenth(w.yaw),
      bit(w.moving > 0.1),
      bit(w.hidden),
      bit(w.home),
      bit(w.fedToday),
      w.look,
      w.carryK,
      w.short,
      w.status,
      bit(w.warn),
      w.task?.kind ?? '',
      tenth(w.act?.dur ?? 0),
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
    const [x, z, yaw, moving, hidden, home, fedToday, look, carryK, short, status, warn] = row;
    const kind = row[12];
    const dur = row[13];
    const k = Math.hypot(x - w.pos.x, z - w.pos.z) > LEAP ? 1 : damp(8, dt);
    w.pos.x = lerp(w.pos.x, x, k);
    w.pos.z = lerp(w.pos.z, z, k);
    w.yaw = lerpAngle(w.yaw, yaw, k);
    set(w, { hidden, home, fedToday, look, carryK, short, status, warn });
    w.moving = moving ? 1 : 0;
    w.task = kind ? ({ kind } as Worker['task']) : null; // its name is enough to show him at it
    w.act = dur ? { t: ((w.act?.t ?? 0) + dt) % dur, dur } : null;
  }
}
