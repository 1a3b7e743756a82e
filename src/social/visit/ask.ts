import { hook } from '../../engine/core/hook';

/** The player may leave for another farm now. */
export const visitaPode = hook((): boolean => false);

/** Sets out to somebody's farm. */
export const visitar = hook((_who: { id: number; nick: string }): void => {});
