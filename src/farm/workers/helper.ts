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

/** The jobs that there are. */
export type JobKey =
  'agricultura' | 'animais' | 'caca' | 'folga' | 'madeira' | 'mina' | 'pedra' | 'pesca' | 'vigia';

/** What each kind of task is done to: a thing of the farm, or the name of a place. */
export interface TaskTargets {
  colher: Tile;
  regar: Tile;
  plantar: Tile;
  poco: string;
  racao: Building;
  pegar: Animal;
  cortar: Tree;
  quebrar: Rock;
  pescar: string;
  minerar: string;
  cacar: Deer;
  carnear: Deer;
  guardar: string;
}
export type TaskKind = keyof TaskTargets;

export type WorkerTask<K extends TaskKind = TaskKind> = {
  [Kind in K]: {
    kind: Kind;
    /** no two helpers take the same */
    ref: TaskTargets[Kind];
    /** where he must be, within `arrive` metres */
    x: number;
    z: number;
    arrive: number;
  };
}[K];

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
  /** a row of `JOB_INFO` */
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
