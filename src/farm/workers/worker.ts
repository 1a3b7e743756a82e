import { Vector3 } from 'three';
import * as v from 'valibot';
import { counts, flag, or, rows, text } from '../../engine/core/outside';
import type { Pos } from '../../engine/core/points';
import { section } from '../../engine/core/section';
import { SHIRTS, WORKER_LOOKS, type WorkerRig } from '../../engine/models/worker';
import { type Building, buildings } from '../buildings';
import type { Walker } from '../nav/walk';
import { type JobKey, jobFix } from './jobs';
import type { WorkerTask } from './tasks';

declare module '../nav/walk' {
  interface NavState {
    /** a helper is so close to his task that he counts as working on it */
    near?: boolean;
  }
}

/** Why a helper stands still: what the panel says, and the label over his head. */
export interface Reason {
  status: string;
  short: string;
  /** only the player can mend it */
  warn?: boolean;
  /** the pen beside which he waits */
  beside?: Building;
}

/** A hired helper. Other rooms declare fields of their own on him. */
export interface Worker extends Walker {
  /** unlike any other's */
  name: string;
  job: JobKey;
  /** which shirt he wears, and with it his face */
  shirt: number;
  /** has a woman's voice */
  fem: boolean;
  fedToday: boolean;
  /** on the ground */
  pos: Vector3;
  /** phase of his walk */
  walk: number;
  task: WorkerTask | null;
  /** the timed action under way: seconds done, and all of them */
  act: { t: number; dur: number } | null;
  /** uses left in his watering can */
  water: number;
  /** what he carries, by item */
  bag: Record<string, number>;
  /** what he is doing or lacks, in the panel and over his head; `warn` when the player must help */
  status: string;
  short: string;
  warn: boolean;
  /** in the workers' house */
  home: boolean;
  /** nobody sees him: he is in the house or down in the mine */
  hidden: boolean;
  /** the tool in his hand, and the kind of goods in his arms, as they are shown */
  look: string;
  carryK: string;
  /** where he strolls while he waits, and for how many seconds more */
  idle: Pos | null;
  idleT: number;
  /** why the last look for a task found none, and the seconds until the next look */
  why: Reason | null;
  lookT: number;
  /** what he leaves alone until `game.time` has passed the value */
  skip: Map<unknown, number>;
  /** seconds of rest before the next task */
  rest: number;
  /** seconds to the next ripple around his float */
  fishT: number;
  /** his figure and his name over it, once they have been seen */
  rig: WorkerRig | null;
  label: HTMLElement | null;
}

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

/** [name, job, fed today, what he carries] */
export const workersSection = section({
  read: rows(v.tuple([text(40), text(20), or(flag, false), or(counts, {})])),
  write: () => workers.map((w) => [w.name, w.job, w.fedToday ? 1 : 0, { ...w.bag }]),
  clear: clearWorkers,
  load: (saved = []) => {
    for (const [name, job, fed, bag] of saved) makeWorker(name, job, fed, bag);
  },
});
