import { hook } from '../../engine/core/hook';

/** True if the player may visit another farm now. */
export const canVisit = hook((): boolean => false);

/** Starts a visit to a player's farm. Resolves to true when it has begun, or to false if it couldn't begin. */
export const visitaAbrir = hook(async (_id: number, _nick: string): Promise<boolean> => false);
