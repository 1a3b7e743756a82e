import { hook } from '../../engine/core/hook';

/** True if the player may visit another farm now. */
export const canVisit = hook((): boolean => false);

/** Visits a player's farm; true once the visit has begun. */
export const visitaAbrir = hook(async (_id: number, _nick: string): Promise<boolean> => false);
