import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import type { TaskKind, TaskTargets, Worker, WorkerTask } from './helper';
import { workers } from './worker';

/** Texts about what a worker is doing: for the panel, and a shorter one for the label above the worker. */
type StatusTexts = readonly [status: string, short: string];

/** A kind of task. */
export interface TaskDef<T> {
  /** texts while the worker walks there */
  going: StatusTexts | ((ref: T, worker: Worker) => StatusTexts);
  /** texts while the worker is there; `going` if absent */
  doing?: StatusTexts;
  /** key of the tool in the worker's hand */
  tool?: string;
  /** the tool is visible only while it is used */
  toolAtWork?: boolean;
  /** returns the seconds that one action takes; `WORKER_ACT` if absent */
  time?: () => number;
  /** returns the point that the worker faces; the task's own position if absent */
  faces?: () => Pos;
  /** true if the task can still be done */
  valid(ref: T, worker: Worker): boolean;
  /** applies the effect of an action that ends; returns false if the task takes another one */
  work(ref: T, worker: Worker): boolean;
}

/** All kinds of tasks. The modules of the jobs fill them in. */
export const TASKS = {} as { [K in TaskKind]: TaskDef<TaskTargets[K]> };

/** Default duration of an action, in seconds. */
const WORKER_ACT = 1.3;

const taskDefOf = ({ kind }: WorkerTask) => TASKS[kind] as TaskDef<unknown>;

export const taskValid = (worker: Worker, task: WorkerTask) =>
  taskDefOf(task).valid(task.ref, worker);

export const actTime = (kind: TaskKind) => TASKS[kind].time?.() ?? WORKER_ACT;

/** Applies the effect of an action that has ended. Returns true if the task is finished, too. */
export function doTask(worker: Worker): boolean {
  const { task } = worker;
  return !task || !taskValid(worker, task) || taskDefOf(task).work(task.ref, worker);
}

/** Returns the texts about the worker's task. */
export function taskText(worker: Worker): StatusTexts {
  const { task, act, nav } = worker;
  if (!task) return ['', ''];
  const { going, doing } = taskDefOf(task);
  if (doing && (act || nav?.near)) return doing;
  return typeof going === 'function' ? going(task.ref, worker) : going;
}

/** Returns the key of the tool that is visible in the worker's hand; '' if none. */
export function lookFor({ task, act }: Worker): string {
  if (!task) return '';
  const { tool = '', toolAtWork } = taskDefOf(task);
  return act || !toolAtWork ? tool : '';
}

/** Returns the point that the worker faces during a task. */
export const facedPoint = (task: WorkerTask): Pos => taskDefOf(task).faces?.() ?? task;

/** True if no other worker has taken this target, and this worker isn't avoiding it. */
export const isFree = (worker: Worker, ref: unknown) =>
  (worker.skip.get(ref) ?? 0) <= game.time &&
  !workers.some((other) => other !== worker && other.task?.ref === ref);

/** Returns the free thing with the lowest cost, if any. An infinite cost excludes a thing. */
export function findCheapest<T>(
  worker: Worker,
  things: Iterable<T>,
  cost: (thing: T) => number,
): T | null {
  let found: T | null = null;
  let lowestCost = Infinity;
  for (const thing of things) {
    const thingCost = cost(thing);
    if (thingCost >= lowestCost || !isFree(worker, thing)) continue;
    found = thing;
    lowestCost = thingCost;
  }
  return found;
}

/** Returns the distance between a worker and a point, in metres. */
export const distanceTo = (worker: Worker, { x, z }: Pos) =>
  Math.hypot(x - worker.pos.x, z - worker.pos.z);
