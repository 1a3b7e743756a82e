import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import type { TaskKind, TaskTargets, Worker, WorkerTask } from './helper';
import { workers } from './worker';

/** Texts about what a worker is doing: for the panel, and a shorter one for the label above the worker. */
type Words = readonly [status: string, short: string];

/** A kind of task. */
export interface TaskDef<T> {
  /** texts while the worker walks there */
  going: Words | ((ref: T, w: Worker) => Words);
  /** texts while the worker is there; `going` if absent */
  doing?: Words;
  /** key of the tool in the worker's hand */
  tool?: string;
  /** the tool is visible only while it is used */
  toolAtWork?: boolean;
  /** returns the seconds that one action takes; `WORKER_ACT` if absent */
  time?: () => number;
  /** returns the point that the worker faces; the task's own position if absent */
  faces?: () => Pos;
  /** true if the task can still be done */
  valid(ref: T, w: Worker): boolean;
  /** applies the effect of an action that ends; returns false if the task takes another one */
  work(ref: T, w: Worker): boolean;
}

/** All kinds of tasks. The modules of the jobs fill them in. */
export const TASKS = {} as { [K in TaskKind]: TaskDef<TaskTargets[K]> };

/** Default duration of an action, in seconds. */
const WORKER_ACT = 1.3;

const rowOf = ({ kind }: WorkerTask) => TASKS[kind] as TaskDef<unknown>;

export const taskValid = (w: Worker, t: WorkerTask) => rowOf(t).valid(t.ref, w);

export const actTime = (kind: TaskKind) => TASKS[kind].time?.() ?? WORKER_ACT;

/** Applies the effect of an action that has ended. Returns true if the task is finished, too. */
export function doTask(w: Worker): boolean {
  const { task } = w;
  return !task || !taskValid(w, task) || rowOf(task).work(task.ref, w);
}

/** Returns the texts about the worker's task. */
export function taskText(w: Worker): Words {
  const { task, act, nav } = w;
  if (!task) return ['', ''];
  const { going, doing } = rowOf(task);
  if (doing && (act || nav?.near)) return doing;
  return typeof going === 'function' ? going(task.ref, w) : going;
}

/** Returns the key of the tool that is visible in the worker's hand; '' if none. */
export function lookFor({ task, act }: Worker): string {
  if (!task) return '';
  const { tool = '', toolAtWork } = rowOf(task);
  return act || !toolAtWork ? tool : '';
}

/** Returns the point that the worker faces during a task. */
export const facedAt = (task: WorkerTask): Pos => rowOf(task).faces?.() ?? task;

/** True if no other worker has taken this target, and this worker isn't avoiding it. */
export const isFree = (w: Worker, ref: unknown) =>
  (w.skip.get(ref) ?? 0) <= game.time && !workers.some((o) => o !== w && o.task?.ref === ref);

/** Returns the free thing with the lowest cost, if any. An infinite cost excludes a thing. */
export function cheapest<T>(w: Worker, things: Iterable<T>, cost: (thing: T) => number): T | null {
  let found: T | null = null;
  let least = Infinity;
  for (const thing of things) {
    const c = cost(thing);
    if (c >= least || !isFree(w, thing)) continue;
    found = thing;
    least = c;
  }
  return found;
}

/** Returns the distance between a worker and a point, in metres. */
export const far = (w: Worker, { x, z }: Pos) => Math.hypot(x - w.pos.x, z - w.pos.z);
