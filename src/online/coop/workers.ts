import * as v from 'valibot';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { booleanSchema, finiteNumber, listSkippingInvalid, text } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { STATES_BY_MESSAGE_KEY } from '../../farm/shared';
import { jobFix } from '../../farm/workers/jobs';
import { workers } from '../../farm/workers/worker';
import type { Worker } from '../../farm/workers/worker-types';

/** State of a hired worker, as the host sends it. */
const workerRowSchema = v.tuple([
  // x, z, yaw, walking
  finiteNumber(),
  finiteNumber(),
  finiteNumber(),
  booleanSchema,
  // hidden, at home, has eaten today
  booleanSchema,
  booleanSchema,
  booleanSchema,
  // tool in hand, item carried, short status, full status
  text(40),
  text(40),
  text(80),
  text(200),
  // true if the worker needs the player's help
  booleanSchema,
  // job
  text(20),
  // task, and duration of the current action in seconds; 0 if there is none
  text(20),
  finiteNumber(0),
]);

/** The host's workers as last received, in the order of `workers`. */
let receivedWorkers: v.InferOutput<typeof workerRowSchema>[] = [];

const roundToTenth = (value: number) => Math.round(10 * value) / 10;
const toFlag = (isOn: boolean) => (isOn ? 1 : 0);

// what guests receive about the hired workers: only the host simulates them
STATES_BY_MESSAGE_KEY.wk = {
  getState: () =>
    workers.map((worker) => [
      roundToTenth(worker.pos.x),
      roundToTenth(worker.pos.z),
      roundToTenth(worker.yaw),
      toFlag(worker.walkAnimationStrength > 0.1),
      toFlag(worker.isHidden),
      toFlag(worker.isAtHome),
      toFlag(worker.fedToday),
      worker.heldTool,
      worker.carriedGoods,
      worker.shortStatus,
      worker.status,
      toFlag(worker.needsAttention),
      worker.job,
      worker.task?.kind ?? '',
      roundToTenth(worker.action?.duration ?? 0),
    ]),
  schema: listSkippingInvalid(workerRowSchema),
  applyState: (list) => {
    receivedWorkers = list as typeof receivedWorkers;
  },
};

/** Distance in metres beyond which a worker jumps to the new position instead of walking there. */
const TELEPORT_DISTANCE = 6;

/** Makes the workers on a guest's device move and act like the host's, each frame. */
export function coopWorkers(dt: number): void {
  for (const [i, worker] of workers.entries()) {
    const row = receivedWorkers[i];
    if (!row) continue;
    const [
      x,
      z,
      yaw,
      isWalking,
      isHidden,
      isAtHome,
      fedToday,
      heldTool,
      carriedGoods,
      shortStatus,
      status,
      needsAttention,
      job,
      taskKind,
      duration,
    ] = row;
    const step =
      Math.hypot(x - worker.pos.x, z - worker.pos.z) > TELEPORT_DISTANCE ? 1 : damp(8, dt);
    worker.pos.x = lerp(worker.pos.x, x, step);
    worker.pos.z = lerp(worker.pos.z, z, step);
    worker.yaw = lerpAngle(worker.yaw, yaw, step);
    setFields(worker, {
      isHidden,
      isAtHome,
      fedToday,
      heldTool,
      carriedGoods,
      shortStatus,
      status,
      needsAttention,
      job: jobFix(job),
    });
    worker.walkAnimationStrength = isWalking ? 1 : 0;
    worker.task = taskKind ? ({ kind: taskKind } as Worker['task']) : null; // animations only need the kind
    worker.action = duration
      ? { elapsed: ((worker.action?.elapsed ?? 0) + dt) % duration, duration }
      : null;
  }
}
