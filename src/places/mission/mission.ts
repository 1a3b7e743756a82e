import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';

/** A mission that runs. */
export interface Mission {
  /** its row in MISSOES */
  id: string;
  /** the first one counts from 1, those of the chain from 0 */
  step: number;
  /** what has been gathered in this step */
  n: number;
  flags: Record<string, number | boolean>;
  /** when this step began, in ms since the epoch */
  since: number;
}

export interface Reward {
  coins?: number;
  xp?: number;
  items?: Record<string, number>;
}

export interface MissionDef {
  title: string;
  /** who gives it */
  giver: string;
  reward: Reward;
}

/** Every mission by its id. */
export const MISSOES: Record<string, MissionDef> = {};

/** Where the player is in his story: one mission runs at a time. */
export const story = {
  missao: null as Mission | null,
  /** ids of those that are done, in their order */
  missoesFeitas: [] as string[],
};

export const missaoFeita = (id: string) => story.missoesFeitas.includes(id);

/** What the sign says, and where the way leads. */
export interface MissionPlacard {
  text: string;
  /** a point of the farm; none when there is nothing to point at */
  to?: Pos | null;
  /** how that point is called */
  label?: string;
  /** the running mission's if absent */
  title?: string;
  /** the player finds it himself, or asks for a hint */
  secret?: boolean;
}

/** The running mission's step. Later missions answer for themselves. */
export const missaoPasso = hook((): MissionPlacard | null => null);

/** An offer that waits while no mission runs. */
export const campPendente = hook((): MissionPlacard | null => null);

/** Tells the chain of missions what has happened; true when it takes the matter over. */
export const campEvento = hook((_event: string): boolean => false);

/** The player is back on the farm: the way to his next step is shown again. */
export const missaoAoSair = hook((): void => {});
