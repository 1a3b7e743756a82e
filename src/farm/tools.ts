import { hook } from '../engine/core/hook';

/** True if a tool can be used. If it is broken, the player gets a message, unless `_quiet` is set. */
export const toolReady = hook((_tool: string, _quiet?: boolean): boolean => true);

/** Returns the strength of one blow with this tool; 1 is normal. */
export const toolPower = hook((_tool: string): number => 1);

/** Returns how long one use of a tool takes, compared with its normal duration: 0.5 is half the time. */
export const toolSpeed = hook((_tool: string): number => 1);

/** Wears a tool down by one use, or by several. */
export const toolWear = hook((_tool: string, _uses?: number): void => {});
