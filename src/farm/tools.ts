import { hook } from '../engine/core/hook';

/** Whether a tool can be used; a broken one says so itself, unless it is asked quietly. */
export const toolReady = hook((_tool: string, _quiet?: boolean): boolean => true);

/** How many blows one blow counts for. */
export const toolPower = hook((_tool: string): number => 1);

/** Share of the usual time that a stroke takes. */
export const toolSpeed = hook((_tool: string): number => 1);

/** Uses a tool up by one use, or by several. */
export const toolWear = hook((_tool: string, _uses?: number): void => {});
