import { hook } from '../engine/core/hook';

/** Returns the strength of the rain, 0 to 1. */
export const rainStrength = hook((): number => 0);

/** Chooses the weather of the new day. Returns true if there will be a shower. */
export const rollWeather = hook((): boolean => false);

/** True during a shower. After its end, `rainStrength` still takes a while to reach 0. */
export const isRaining = hook((): boolean => false);
