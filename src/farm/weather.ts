import { hook } from '../engine/core/hook';

/** How hard it rains now, 0 to 1. */
export const rainNow = hook((): number => 0);

/** Draws the new day's weather; true when a shower will fall. */
export const rollWeather = hook((): boolean => false);

/** A shower falls now; `rainNow` still fades when it has ended. */
export const raining = hook((): boolean => false);
