import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { SEASON_LEN, seasonDay } from './seasons';

/** How a night went that the player slept through. */
export interface Raid {
  /** haunts still to come when he lay down */
  threat: number;
  /** plants spoiled and fence pieces broken */
  lost: number;
  broke: number;
  /** the fence held them all */
  held: boolean;
}

/** No haunt comes tonight. */
export const calmMode = hook((): boolean => true);

/** The night of that day, or tonight, has a full moon. */
export const fullMoon = hook((day = game.day): boolean => seasonDay(day) === SEASON_LEN);

/** Sends the boss of a full moon. */
export const queenNight = hook((): void => {});

/** Lets the haunts of tonight do at once what they would have done until the morning. */
export const nightRaid = hook((): Raid | undefined => undefined);

export const clearHaunts = hook((): void => {});

/** Where the haunts are that still fight. */
export const hauntsOut = hook((): readonly Pos[] => []);
