import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import type { TaskKind, TaskTargets, Worker, WorkerTask } from './helper';
import { workers } from './worker';

/** What a helper says of himself: in the panel, and over his head. */
type Words = readonly [status: string, short: string];

/** One kind of task. */
export interface TaskDef<T> {
  /** on the way to it, and at it */
  going: Words | ((ref: T, w: Worker) => Words);
  doing?: Words;
  /** what the hand holds */
  tool?: string;
  /** the tool is out only while he uses it */
  toolAtWork?: boolean;
  /** seconds of one action; `WORKER_ACT` if absent */
  time?: () => number;
  /** what he looks at, if not at the place where he stands */
  faces?: () => Pos;
  valid(ref: T, w: Worker): boolean;
  /** its effect, at the end of each action; false when it takes another */
  work(ref: T, w: Worker): boolean;
}

/** Each kind; the rooms of the jobs fill in their rows. */
export const TASKS = {} as { [K in TaskKind]: TaskDef<TaskTargets[K]> };

/** Seconds of an action that has no time of its own. */
const WORKER_ACT = 1.3;

const rowOf = ({ kind }: WorkerTask) => TASKS[kind] as TaskDef<unknown>;

export const taskValid = (w: Worker, t: WorkerTask) => rowOf(t).valid(t.ref, w);

export const actTime = (kind: TaskKind) => TASKS[kind].time?.() ?? WORKER_ACT;

/** Does what the action was for; true when the task is finished. */
export function doTask(w: Worker): boolean {
  const { task } = w;
  return !task || !taskValid(w, task) || rowOf(task).work(task.ref, w);
}

/** What he says while he is at a task or on the way to it. */
export function taskText(w: Worker): Words {
  const { task, act, nav } = w;
  if (!task) return ['', ''];
  const { going, doing } = rowOf(task);
  if (doing && (act || nav?.near)) return doing;
  return typeof going === 'function' ? going(task.ref, w) : going;
}

export function lookFor({ task, act }: Worker): string {
  if (!task) return '';
  const { tool = '', toolAtWork } = rowOf(task);
  return act || !toolAtWork ? tool : '';
}

export const facedAt = (task: WorkerTask): Pos => rowOf(task).faces?.() ?? task;

/** Nobody else has taken it, and he has no reason to leave it alone. */
export const isFree = (w: Worker, ref: unknown) =>
  (w.skip.get(ref) ?? 0) <= game.time && !workers.some((o) => o !== w && o.task?.ref === ref);

/** The free thing that costs least, the first of equals; things without end are none. */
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

export const far = (w: Worker, { x, z }: Pos) => Math.hypot(x - w.pos.x, z - w.pos.z);
