import { Vector3 } from 'three';
import * as v from 'valibot';
import { counts, flag, or, rows, text } from '../../engine/core/outside';
import type { Pos } from '../../engine/core/points';
import { section } from '../../engine/core/section';
import { SHIRTS, WORKER_LOOKS } from '../../engine/models/worker';
import { type Building, buildings } from '../buildings';
import { STRUCTURE } from '../shared';
import type { Worker } from './helper';
import { jobFix } from './jobs';

/** Everybody who is hired, in that order; other players know a helper by his place in it. */
export const workers: Worker[] = [];

/** Uses of a helper's full can. */
export const WORKER_CAN = 10;

const first = (type: string) => buildings.find((b) => b.type === type);
/** The house where they live, and the kitchen that feeds them. */
export const workHouse = () => first('casa_trab');
export const kitchenB = () => first('cozinha');

/** Before a building's door. */
export const doorOf = (b: Building): Pos => b.door ?? b;

/** How many the house has room for. */
export const workerSlots = () => workHouse()?.lvl ?? 0;

export function makeWorker(
  name: string,
  job: string,
  fedToday: boolean,
  bag: Record<string, number> = {},
): Worker {
  const shirt = workers.length % SHIRTS.length;
  const house = workHouse();
  const { x, z } = house ? doorOf(house) : { x: 0, z: 0 };
  const w: Worker = {
    name,
    job: jobFix(job),
    shirt,
    fem: WORKER_LOOKS[shirt]?.body === 'f',
    fedToday,
    pos: new Vector3(x, 0, z),
    yaw: 0,
    moving: 0,
    walk: 0,
    nav: null,
    task: null,
    act: null,
    water: WORKER_CAN,
    bag: Object.fromEntries(Object.entries(bag).filter(([, n]) => n > 0)),
    status: 'Em casa',
    short: '',
    warn: false,
    home: true,
    hidden: true,
    look: '',
    carryK: '',
    idle: null,
    idleT: 0,
    why: null,
    lookT: 0,
    skip: new Map(),
    rest: 0,
    fishT: 0,
    rig: null,
    label: null,
  };
  workers.push(w);
  return w;
}

/** Takes everybody off the farm. */
export function clearWorkers(): void {
  for (const { rig, label } of workers) {
    rig?.root.removeFromParent();
    label?.remove();
  }
  workers.length = 0;
}

/** Six live on a farm. */
const MOST = 20;

/** [name, job, fed today, what he carries] */
export const workersSection = section({
  read: rows(v.tuple([text(40), text(20), or(flag, false), or(counts, {})]), MOST),
  write: () => workers.map((w) => [w.name, w.job, w.fedToday ? 1 : 0, { ...w.bag }]),
  clear: clearWorkers,
  load: (saved = []) => {
    for (const [name, job, fed, bag] of saved) makeWorker(name, job, fed, bag);
  },
});
STRUCTURE.workers = () => workers.map(({ name, job }) => name + job);
