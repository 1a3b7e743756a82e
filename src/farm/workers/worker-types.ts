import type { Vector3 } from 'three';
import type { Pos } from '../../engine/core/points';
import type { WorkerRig } from '../../engine/models/worker';
import type { Rock } from '../../engine/world/rocks';
import type { Tree } from '../../engine/world/trees';
import type { Animal } from '../animals/animals';
import type { Tile } from '../beds';
import type { Building } from '../buildings';
import type { Deer } from '../deer/deer';
import type { Walker } from '../nav/walk';

/** Keys of all jobs: farming, animals, hunting, day off, felling, mining, breaking rocks, fishing, night watch. */
export type JobKey =
  'agricultura' | 'animais' | 'caca' | 'folga' | 'madeira' | 'mina' | 'pedra' | 'pesca' | 'vigia';

/** The target of each kind of task: a thing on the farm, or a string that stands for a place. */
export interface TaskTargets {
  colher: Tile; // harvest
  regar: Tile; // water
  plantar: Tile; // plant
  poco: string; // fetch water at the well
  racao: Building; // fill the trough
  pegar: Animal; // collect the product
  cortar: Tree; // fell
  quebrar: Rock; // break
  pescar: string; // fish
  minerar: string; // mine ores
  cacar: Deer; // hunt
  carnear: Deer; // butcher
  guardar: string; // bring goods home
}
export type TaskKind = keyof TaskTargets;

export type WorkerTask<K extends TaskKind = TaskKind> = {
  [Kind in K]: {
    kind: Kind;
    /** the target; two workers never share one */
    target: TaskTargets[Kind];
    /** the worker must come within `arrivalDistance` metres of this point */
    x: number;
    z: number;
    arrivalDistance: number;
  };
}[K];

declare module '../nav/walk' {
  interface NavState {
    /** true if the worker is close enough to the task to count as working */
    isNearTask?: boolean;
  }
}

/** Why a worker has no task: the text for the panel, and a shorter one for the label above the worker. */
export interface NoTaskReason {
  status: string;
  shortStatus: string;
  /** true if the player has to do something about it */
  needsAttention?: boolean;
  /** id of the line with which the worker tells the reason to a player who walks by */
  idleLine?: string;
  /** the pen where the worker waits; at the workers' house if absent */
  waitingPen?: Building;
}

/** A hired worker. Other modules add fields of their own. */
export interface Worker extends Walker {
  /** unique among the workers */
  name: string;
  /** key of the job in `JOB_INFO` */
  job: JobKey;
  /** index of the shirt's colour in `SHIRTS`, and of the worker's look in `WORKER_LOOKS` */
  shirt: number;
  isWoman: boolean;
  /** true if the worker has had today's meal */
  fedToday: boolean;
  /** position on the ground */
  pos: Vector3;
  /** phase of the walking animation, in radians */
  walkPhase: number;
  task: WorkerTask | null;
  /** the current action: seconds done, and its duration */
  action: { elapsed: number; duration: number } | null;
  /** number of beds that the worker can still water before refilling the watering can */
  water: number;
  /** amount of each item that the worker carries */
  bag: Record<string, number>;
  /** what the worker is doing or lacks, for the panel */
  status: string;
  /** `status` in two or three words, for the label above the worker */
  shortStatus: string;
  /** true if the player has to do something about it */
  needsAttention: boolean;
  /** id of the line with which the worker says why they are idle; '' if none */
  idleLine: string;
  /** true while the worker is in the workers' house */
  isAtHome: boolean;
  /** true if the worker can't be seen, because they are in the house or in the mine */
  isHidden: boolean;
  /** key of the tool that is visible in the worker's hand; '' if none */
  heldTool: string;
  /** kind of goods that are visible in the worker's arms; '' if none */
  carriedGoods: string;
  /** the point to which an idle worker strolls */
  strollGoal: Pos | null;
  /** seconds until the next `strollGoal` is chosen */
  strollDelay: number;
  /** why the last search found no task */
  noTaskReason: NoTaskReason | null;
  /** seconds until the next search for a task */
  searchDelay: number;
  /** targets that the worker ignores, each until `game.time` exceeds its value */
  ignoredTargets: Map<unknown, number>;
  /** seconds of rest before the next task */
  restTime: number;
  /** seconds until the next ripple around the worker's float */
  rippleDelay: number;
  /** the model; null until the worker is first seen */
  rig: WorkerRig | null;
  /** the label above the worker; null until it is first shown */
  label: HTMLElement | null;
}
