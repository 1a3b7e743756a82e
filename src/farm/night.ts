import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { SEASON_LEN, seasonDay } from './seasons';

/** What the haunts did while the player slept. */
export interface Raid {
  /** haunts that were still to come when the player went to bed */
  threat: number;
  /** plants destroyed */
  lost: number;
  /** fence pieces broken */
  broke: number;
  /** true if the fence stopped all of them */
  held: boolean;
}

/** True if no haunts come tonight. */
export const calmMode = hook((): boolean => true);

/** True if there is a full moon in the night of that day. */
export const fullMoon = hook((day = game.day): boolean => seasonDay(day) === SEASON_LEN);

/** Sends the boss of the full moon. */
export const queenNight = hook((): void => {});

/** Simulates the rest of the night at once and returns what the haunts did. */
export const nightRaid = hook((): Raid | undefined => undefined);

export const clearHaunts = hook((): void => {});

/** Returns the positions of all haunts that still fight. */
export const hauntPositions = hook((): readonly Pos[] => []);
