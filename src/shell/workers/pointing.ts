import { nearest } from '../../engine/core/maths';
import type { Worker } from '../../farm/workers/helper';
import { JOB_INFO } from '../../farm/workers/jobs';
import { workers } from '../../farm/workers/worker';
import { PRESSES } from '../controls/act';
import { FINDERS } from '../controls/targets';
import { openWorkers } from './workers-panel';

declare module '../controls/targets' {
  interface TargetKinds {
    worker: { w: Worker };
  }
}

/** Distance in metres from a worker's feet within which the pointer selects the worker. */
const AT_FEET = 0.8;

FINDERS.worker = (pt) => {
  const far = ({ hidden, pos }: Worker) =>
    hidden ? Infinity : Math.hypot(pos.x - pt.x, pos.z - pt.z);
  const w = nearest(workers, far, AT_FEET);
  if (!w) return null;
  const { x, z } = w.pos;
  const label = `${w.name} · ${JOB_INFO[w.job].name}`;
  return { kind: 'worker', w, x, z, r: 0.7, label, sub: `${w.status} · clique para ver` };
};

PRESSES.worker = { far: true, run: ({ w }) => openWorkers(w) };
