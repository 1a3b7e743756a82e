import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { workers } from './worker';
import type { TaskKind, TaskTargets, Worker, WorkerTask } from './worker-types';

/** Texts about what a worker is doing: for the panel, and a shorter one for the label above the worker. */
type StatusTexts = readonly [status: string, short: string];

/** A kind of task. */
export interface TaskDef<T> {
  /** texts while the worker walks there */
  onTheWayTexts: StatusTexts | ((target: T, worker: Worker) => StatusTexts);
  /** texts while the worker is there; `onTheWayTexts` if absent */
  workingTexts?: StatusTexts;
  /** key of the tool in the worker's hand */
  tool?: string;
  /** true if the tool is visible only while it is used */
  isToolOnlyAtWork?: boolean;
  /** returns the seconds that one action takes; `WORKER_ACT` if absent */
  duration?: () => number;
  /** returns the point that the worker faces; the task's own position if absent */
  facedPoint?: () => Pos;
  /** true if the task can still be done */
  isPossible(target: T, worker: Worker): boolean;
  /** applies the effect of a finished action; returns true if the task is done, false if it needs another action */
  finishAction(target: T, worker: Worker): boolean;
}

/** All kinds of tasks. Each job's module adds its own. */
export const TASKS = {} as { [K in TaskKind]: TaskDef<TaskTargets[K]> };

/** Default duration of an action, in seconds. */
const WORKER_ACT = 1.3;

const taskDefOf = ({ kind }: WorkerTask) => TASKS[kind] as TaskDef<unknown>;

export const taskValid = (worker: Worker, task: WorkerTask) =>
  taskDefOf(task).isPossible(task.target, worker);

export const actTime = (kind: TaskKind) => TASKS[kind].duration?.() ?? WORKER_ACT;

/** Applies the effect of an action that has ended. Returns true if the task is finished, too. */
export function doTask(worker: Worker): boolean {
  const { task } = worker;
  return !task || !taskValid(worker, task) || taskDefOf(task).finishAction(task.target, worker);
}

/** Returns the texts about the worker's task. */
export function taskText(worker: Worker): StatusTexts {
  const { task, action, plannedPath } = worker;
  if (!task) return ['', ''];
  const { onTheWayTexts, workingTexts } = taskDefOf(task);
  if (workingTexts && (action || plannedPath?.isNearTask)) return workingTexts;
  return typeof onTheWayTexts === 'function' ? onTheWayTexts(task.target, worker) : onTheWayTexts;
}

/** Returns the key of the tool that is visible in the worker's hand; '' if none. */
export function lookFor({ task, action }: Worker): string {
  if (!task) return '';
  const { tool = '', isToolOnlyAtWork } = taskDefOf(task);
  return action || !isToolOnlyAtWork ? tool : '';
}

/** Returns the point that the worker faces during a task. */
export const facedPoint = (task: WorkerTask): Pos => taskDefOf(task).facedPoint?.() ?? task;

/** True if no other worker has taken this target, and this worker isn't ignoring it. */
export const isTargetFree = (worker: Worker, target: unknown) =>
  (worker.ignoredTargets.get(target) ?? 0) <= game.time &&
  !workers.some((other) => other !== worker && other.task?.target === target);

/** Returns the free target with the lowest cost, if any. An infinite cost excludes a target. */
export function findCheapestTarget<T>(
  worker: Worker,
  things: Iterable<T>,
  cost: (thing: T) => number,
): T | null {
  let cheapest: T | null = null;
  let lowestCost = Infinity;
  for (const thing of things) {
    const thingCost = cost(thing);
    if (thingCost >= lowestCost || !isTargetFree(worker, thing)) continue;
    cheapest = thing;
    lowestCost = thingCost;
  }
  return cheapest;
}

/** Returns the distance between a worker and a point, in metres. */
export const distanceTo = (worker: Worker, { x, z }: Pos) =>
  Math.hypot(x - worker.pos.x, z - worker.pos.z);
