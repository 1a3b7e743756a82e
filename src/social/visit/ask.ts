import { hook } from '../../engine/core/hook';

/** The player may leave for another farm now. */
export const visitaPode = hook((): boolean => false);

/** Sets out to somebody's farm; true when he stands on it. */
export const visitaAbrir = hook(async (_id: number, _nick: string): Promise<boolean> => false);
