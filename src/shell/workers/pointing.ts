import { nearest } from '../../engine/core/maths';
import { JOB_INFO } from '../../farm/workers/jobs';
import { workers } from '../../farm/workers/worker';
import type { Worker } from '../../farm/workers/worker-types';
import { PRESS_ACTIONS } from '../controls/act';
import { TARGET_FINDERS } from '../controls/targets';
import { openWorkers } from './workers-panel';

declare module '../controls/targets' {
  interface TargetKinds {
    worker: { worker: Worker };
  }
}

/** Distance in metres from a worker's feet within which the pointer selects the worker. */
const AIM_RADIUS = 0.8;

TARGET_FINDERS.worker = (point) => {
  const distanceTo = ({ isHidden, pos }: Worker) =>
    isHidden ? Infinity : Math.hypot(pos.x - point.x, pos.z - point.z);
  const worker = nearest(workers, distanceTo, AIM_RADIUS);
  if (!worker) return null;
  const { x, z } = worker.pos;
  const label = `${worker.name} · ${JOB_INFO[worker.job].name}`;
  return {
    kind: 'worker',
    worker,
    x,
    z,
    ringRadius: 0.7,
    label,
    detail: `${worker.status} · clique para ver`,
  };
};

PRESS_ACTIONS.worker = { worksFromAfar: true, run: ({ worker }) => openWorkers(worker) };
