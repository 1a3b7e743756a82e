import { nearest } from '../../engine/core/maths';
import type { Worker } from '../../farm/workers/helper';
import { JOB_INFO } from '../../farm/workers/jobs';
import { workers } from '../../farm/workers/worker';
import { PRESS_ACTIONS } from '../controls/act';
import { FINDERS } from '../controls/targets';
import { openWorkers } from './workers-panel';

declare module '../controls/targets' {
  interface TargetKinds {
    worker: { w: Worker };
  }
}

/** Distance in metres from a worker's feet within which the pointer selects the worker. */
const AIM_RADIUS = 0.8;

FINDERS.worker = (pt) => {
  const distanceTo = ({ hidden, pos }: Worker) =>
    hidden ? Infinity : Math.hypot(pos.x - pt.x, pos.z - pt.z);
  const worker = nearest(workers, distanceTo, AIM_RADIUS);
  if (!worker) return null;
  const { x, z } = worker.pos;
  const label = `${worker.name} · ${JOB_INFO[worker.job].name}`;
  return {
    kind: 'worker',
    w: worker,
    x,
    z,
    r: 0.7,
    label,
    sub: `${worker.status} · clique para ver`,
  };
};

PRESS_ACTIONS.worker = { far: true, run: ({ w }) => openWorkers(w) };
