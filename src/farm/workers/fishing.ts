import { hook } from '../../engine/core/hook';
import { type Pos, pointAbove } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { POND } from '../../engine/world/pond';
import { findSpot } from '../../engine/world/spots';
import { itemName } from '../items';
import { floatTextOnFarm } from '../news';
import { addToWorkerBag, wBagFull } from './goods';
import { JOB_INFO } from './jobs';
import { isTargetFree, TASKS } from './tasks';
import type { NoTaskReason, Worker, WorkerTask } from './worker-types';

/** Returns the item key of a random fish that can be caught now; null if there is none. */
export const pickFish = hook((): string | null => null);

/** Places for workers on the pier, in metres from its middle. */
const PIER_OFFSETS = [0, 1.3, -1.3];

/** Distance in metres from a worker to the float, which must land beyond the pier. */
const FISHING_FLOAT_DISTANCE = 3.9;
/** Returns the position of a worker's float. */
const floatPosition = ({ pos, yaw }: Worker): Pos => ({
  x: pos.x + FISHING_FLOAT_DISTANCE * Math.sin(yaw),
  z: pos.z + FISHING_FLOAT_DISTANCE * Math.cos(yaw),
});

TASKS.pescar = {
  onTheWayTexts: ['Indo pescar no lago', 'Indo pescar'],
  workingTexts: ['Pescando', 'Pescando'],
  tool: 'vara',
  isToolOnlyAtWork: true,
  duration: () => randomBetween(20, 32),
  facedPoint: () => POND,
  isPossible: (_place, worker) => worker.job === 'pesca' && !wBagFull(worker),
  finishAction: (_place, worker) => {
    const fish = pickFish();
    if (!fish) return true;
    addToWorkerBag(worker, fish, 1);
    burst(pointAbove(floatPosition(worker), 0.2), 0xbfe6f5, 10, 1.6, 3, 0.5);
    floatTextOnFarm(worker.pos, 2.2, `+1 ${itemName(fish)}`, 'info');
    return true;
  },
};

JOB_INFO.pesca.hasWorkplace = () => findSpot('pesca') !== undefined;
JOB_INFO.pesca.findTask = (worker): WorkerTask | NoTaskReason => {
  const pier = findSpot('pesca');
  if (!pier) return { status: 'Sem lago', shortStatus: 'Sem lago', needsAttention: true };
  for (const [i, dz] of PIER_OFFSETS.entries()) {
    const place = `pesca:${i}`;
    if (isTargetFree(worker, place))
      return { kind: 'pescar', target: place, x: pier.x, z: pier.z + dz, arrivalDistance: 0.45 };
  }
  return {
    status: 'O píer está cheio',
    shortStatus: 'Píer cheio',
    needsAttention: true,
    idleLine: 'p_pier_cheio',
  };
};

/** Draws ripples around the float: now and then, and more often just before a fish bites. */
export function fishFx(worker: Worker, dt: number): void {
  if (!worker.action) return;
  const timeLeft = worker.action.duration - worker.action.elapsed;
  worker.rippleDelay -= dt;
  if (worker.rippleDelay > 0 && timeLeft > 0.6) return;
  const isBiteNear = timeLeft < 2;
  worker.rippleDelay = isBiteNear ? 0.25 : randomBetween(2, 4.5);
  ringFx(pointAbove(floatPosition(worker), 0), 0xe6f6ff, 0.1, isBiteNear ? 0.7 : 0.45, 0.9, 0.5);
}
