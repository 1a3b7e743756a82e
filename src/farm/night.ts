import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { SEASON_LEN, seasonDay } from './seasons';

/** What the haunts (creatures that attack at night) did while the player slept. */
export interface Raid {
  /** number of haunts that threatened the farm when the player went to bed; strong ones count as several */
  raidStrength: number;
  /** number of plants destroyed by haunts */
  lost: number;
  /** number of fence pieces broken by haunts */
  brokenFencePieceCount: number;
  /** true if the fence stopped all haunts */
  held: boolean;
}

/** True if no haunts (night creatures) come tonight. */
export const calmMode = hook((): boolean => true);

/** True if the moon is full in the night after the given day. */
export const fullMoon = hook((day = game.day): boolean => seasonDay(day) === SEASON_LEN);

/** Starts a night of full moon, in which the queen of the haunts comes. */
export const queenNight = hook((): void => {});

/** Simulates the rest of the night at once and returns what the haunts did. */
export const nightRaid = hook((): Raid | undefined => undefined);

/** Removes all haunts (night creatures). */
export const clearHaunts = hook((): void => {});

/** Returns the positions of all haunts that aren't defeated. */
export const hauntPositions = hook((): readonly Pos[] => []);
