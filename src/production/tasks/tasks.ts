import * as v from 'valibot';
import { clamp } from '../../engine/core/maths';
import { effectForActingPlayer } from '../../engine/core/player-effects';
import { booleanSchema, integer, listSkippingInvalid, orDefault } from '../../engine/core/schemas';
import { fmtN } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { deed, wholeNumberSchema } from '../../farm/deed';
import { addXp, earn } from '../../farm/money';
import { saveGame } from '../../farm/page';
import { keepOwnProfileFields, profile } from '../../shell/profile/profile';
import { TAREFAS, TAREFAS_EXTRA, type TaskDef } from './task-list';

declare module '../../shell/profile/profile' {
  interface Profile {
    task?: TaskState;
  }
}

/** Number of tasks on offer at a time. */
const TAREFA_SLOTS = 3;

/** Number of the first repeating task. It is high, so that the table of other tasks can grow without reaching it. */
const FIRST_REPEATING_TASK = 10_000;

/** A task on offer. Saved, so the keys must not change. */
export interface TaskSlot {
  /** the task's number: its index in the table, or `FIRST_REPEATING_TASK` and up for a repeating one */
  i: number;
  /** value of the task's counter when it was offered */
  b: number;
  /** true once the player has seen it in the panel */
  seen: boolean;
}

const tasksSchema = v.object({
  /** index in the table of the next task to offer */
  next: orDefault(integer(), 0),
  /** how many repeating tasks have been offered */
  extra: orDefault(integer(), 0),
  /** tasks on offer, oldest first; `TaskSlot` explains their keys */
  act: orDefault(
    listSkippingInvalid(
      v.object({ i: integer(), b: orDefault(integer(), 0), seen: orDefault(booleanSchema, false) }),
    ),
    [],
  ),
  /** number of tasks claimed so far */
  n: orDefault(integer(), 0),
});
export type TaskState = v.InferOutput<typeof tasksSchema>;

/** Returns a task by its number; undefined if there is no such task. */
export function tarefaDef(taskNumber: number): TaskDef | undefined {
  if (taskNumber < FIRST_REPEATING_TASK) return TAREFAS[taskNumber];
  const repeatIndex = taskNumber - FIRST_REPEATING_TASK;
  const repeatingTask = TAREFAS_EXTRA[repeatIndex % TAREFAS_EXTRA.length];
  if (!repeatingTask) return undefined;
  const cycle = Math.floor(repeatIndex / TAREFAS_EXTRA.length);
  const goal = Math.round(repeatingTask.firstGoal * (1 + 0.5 * cycle));
  const reward = { xp: 25 + 10 * cycle, coins: 40 + 20 * cycle };
  return {
    ...repeatingTask,
    ...reward,
    goal,
    title: repeatingTask.title(fmtN(goal)),
    hint: () => repeatingTask.hint,
  };
}

/** Current value of what the task counts. */
function tarefaValor({ counter, incomeReason, currentAmount }: TaskDef): number {
  if (counter) return profile.stats[counter] ?? 0;
  if (incomeReason) return profile.ganho[incomeReason] ?? 0;
  return currentAmount?.() ?? 0;
}

/** Progress towards the task's goal. */
export const tarefaProg = (def: TaskDef, { b: amountAtStart }: TaskSlot) =>
  clamp(tarefaValor(def) - (def.currentAmount ? 0 : amountAtStart), 0, def.goal);

/** True if the task's goal is reached. */
export function tarefaPronta(slot: TaskSlot): boolean {
  const def = tarefaDef(slot.i);
  return def !== undefined && tarefaProg(def, slot) === def.goal;
}

/** True if the farm already has what the task asks for: it isn't offered then. */
const isAlreadyReached = (def: TaskDef) =>
  def.currentAmount !== undefined && def.currentAmount() >= def.goal;

function pickNextTask(state: TaskState): number {
  // stops at the first index without a task: if another module adds one there later, it will still be offered
  for (let def = TAREFAS[state.next]; def; def = TAREFAS[state.next]) {
    const taskNumber = state.next++;
    if (!def.isRetired && !isAlreadyReached(def)) return taskNumber;
  }
  return FIRST_REPEATING_TASK + state.extra++;
}

/** Number of the first repeating task in older saved games. */
const OLD_FIRST_REPEATING_TASK = 25;

function renumberOldTasks(state: TaskState) {
  for (const slot of state.act)
    if (slot.i >= OLD_FIRST_REPEATING_TASK)
      slot.i += FIRST_REPEATING_TASK - OLD_FIRST_REPEATING_TASK;
  state.extra = Math.max(0, state.next - OLD_FIRST_REPEATING_TASK);
  state.next = Math.min(state.next, OLD_FIRST_REPEATING_TASK);
}

/**
 * This farm's tasks, already checked. If `profile.task` is another object, a farm has been loaded, and its tasks
 * must be checked first.
 */
let checkedTaskState: TaskState | undefined;

/** Returns this farm's tasks, filling up those on offer. */
export function tarefaState(): TaskState {
  if (!checkedTaskState || profile.task !== checkedTaskState) {
    const storedState: unknown = profile.task;
    const saved = storedState && typeof storedState === 'object' ? storedState : {};
    // the oldest saved games had one task at a time and stored only its number
    const savedTasks = 'i' in saved ? { next: saved.i, n: saved.i } : saved;
    checkedTaskState = profile.task = v.parse(tasksSchema, savedTasks);
    if (!('extra' in saved)) renumberOldTasks(checkedTaskState);
    checkedTaskState.act = checkedTaskState.act.filter(({ i: taskNumber }) => {
      const def = tarefaDef(taskNumber);
      return def && !def.isRetired;
    });
  }
  while (checkedTaskState.act.length < TAREFA_SLOTS) {
    const taskNumber = pickNextTask(checkedTaskState);
    const def = tarefaDef(taskNumber);
    if (def) checkedTaskState.act.push({ i: taskNumber, b: tarefaValor(def), seen: false });
  }
  return checkedTaskState;
}

/** Called when a task's reward has been claimed. */
export const rewardClaimed = effectForActingPlayer(
  'claimed',
  (_reward: { xp: number; coins: number }): void => {},
);

/** Claims the reward of a task on offer; the next task takes its place. */
export const tarefaClaim = deed('tarefa', { k: wholeNumberSchema }, ({ k: slotIndex }) => {
  const state = tarefaState();
  const slot = state.act[slotIndex];
  const def = slot && tarefaDef(slot.i);
  if (!def || !tarefaPronta(slot)) return;
  addXp(def.xp);
  earn(def.coins, 'tarefas');
  sfx.level();
  state.act.splice(slotIndex, 1);
  state.n++;
  tarefaState();
  rewardClaimed(def);
  saveGame();
});

// on a shared farm, each player has their own marks for the tasks that they have seen
keepOwnProfileFields.wrap((inner) => (load) => {
  const seenTasks = new Set(profile.task?.act.flatMap((slot) => (slot.seen ? [slot.i] : [])));
  inner(load);
  for (const slot of tarefaState().act) slot.seen = seenTasks.has(slot.i);
});
