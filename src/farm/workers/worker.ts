import { Vector3 } from 'three';
import * as v from 'valibot';
import type { Pos } from '../../engine/core/points';
import {
  booleanSchema,
  counts,
  listSkippingInvalid,
  orDefault,
  text,
} from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { SHIRTS, WORKER_LOOKS } from '../../engine/models/worker';
import { type Building, buildings } from '../buildings';
import { RELOAD_GUESTS_WHEN_CHANGED } from '../shared';
import { jobFix } from './jobs';
import type { Worker } from './worker-types';

/** All hired workers, in the order of hiring. Messages between host and guests contain a worker's index in it. */
export const workers: Worker[] = [];

/** Names of the workers, in the order of hiring. */
const NAMES = ['Zé', 'Dita', 'Tonho', 'Nina', 'Juca', 'Cida'];
/**
 * Returns `wantedName` if it is one of the workers' names and still free, or else the first free name. Visitors read the
 * names, so a saved game can't bring others.
 */
export function findFreeName(wantedName = ''): string {
  const freeNames = NAMES.filter((name) => !workers.some((worker) => worker.name === name));
  return freeNames.includes(wantedName) ? wantedName : (freeNames[0] ?? 'Ajudante');
}

/** Number of beds that a worker can water with a full watering can. */
export const BEDS_PER_WATERING_CAN = 10;

/** Returns the first building of a type. */
const findFirstBuilding = (type: string) => buildings.find((building) => building.type === type);
/** Returns the workers' house, if the farm has one. */
export const workHouse = () => findFirstBuilding('casa_trab');
/** Returns the workers' kitchen, if the farm has one. */
export const kitchenB = () => findFirstBuilding('cozinha');

/** Returns the point in front of a building's door. */
export const doorSpot = (building: Building): Pos => building.door ?? building;

/** Returns how many workers the workers' house has room for. */
export const workerSlots = () => workHouse()?.lvl ?? 0;

/** Adds a worker, who starts at the door of the workers' house. */
export function makeWorker(
  name: string,
  job: string,
  fedToday: boolean,
  bag: Record<string, number> = {},
): Worker {
  const shirt = workers.length % SHIRTS.length;
  const house = workHouse();
  const { x, z } = house ? doorSpot(house) : { x: 0, z: 0 };
  const worker: Worker = {
    name,
    job: jobFix(job),
    shirt,
    isWoman: WORKER_LOOKS[shirt]?.body === 'f',
    fedToday,
    pos: new Vector3(x, 0, z),
    yaw: 0,
    walkAnimationStrength: 0,
    walkPhase: 0,
    plannedPath: null,
    task: null,
    action: null,
    water: BEDS_PER_WATERING_CAN,
    bag: Object.fromEntries(Object.entries(bag).filter(([, count]) => count > 0)),
    status: 'Em casa',
    shortStatus: '',
    needsAttention: false,
    idleLine: '',
    isAtHome: true,
    isHidden: true,
    heldTool: '',
    carriedGoods: '',
    strollGoal: null,
    strollDelay: 0,
    noTaskReason: null,
    searchDelay: 0,
    ignoredTargets: new Map(),
    restTime: 0,
    rippleDelay: 0,
    rig: null,
    label: null,
  };
  workers.push(worker);
  return worker;
}

export function clearWorkers(): void {
  for (const { rig, label } of workers) {
    rig?.root.removeFromParent();
    label?.remove();
  }
  workers.length = 0;
}

/** Maximum number of workers read from a saved game. A farm has room for six, so only broken saves have more. */
const MAX_SAVED_WORKERS = 20;

/** Saves each worker as [name, job, fed today, carried items]. */
export const workersSection = section({
  read: listSkippingInvalid(
    v.tuple([text(40), text(20), orDefault(booleanSchema, false), orDefault(counts, {})]),
    MAX_SAVED_WORKERS,
  ),
  write: () =>
    workers.map((worker) => [worker.name, worker.job, worker.fedToday ? 1 : 0, { ...worker.bag }]),
  clear: clearWorkers,
  load: (saved = []) => {
    for (const [name, job, fed, bag] of saved) makeWorker(findFreeName(name), job, fed, bag);
  },
});
RELOAD_GUESTS_WHEN_CHANGED.workers = () => workers.map(({ name }) => name);
