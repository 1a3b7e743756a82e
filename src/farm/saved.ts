import { hook } from '../engine/core/hook';
import type { KeptParts } from '../engine/core/section';

// Access to the saved game for all modules. `main` implements these functions.

/** Returns the whole farm as one consistent record. */
export const serializeGame = hook((): Record<string, unknown> => ({}));

/** Returns the fields of the saved game that a player keeps on a visit. */
export const carriedFields = hook((): string[] => []);

/**
 * Loads a farm, also during play: this device's own, a copy from the cloud, the host's, or one to visit. The
 * data is validated, so it may be anything; null starts a new farm. With `_keep`, the player stays as before,
 * with everything carried. Throws if the data is no farm or couldn't be loaded completely.
 */
export const applyState = hook((_farm: unknown, _keep: KeptParts = false): void => {});

/** Simulates production for the time since the game was closed at `_savedAt`, in ms since the epoch. */
export const catchUp = hook((_savedAt?: number): void => {});

/**
 * Returns until when the farm was simulated (ms since the epoch) if the page has been suspended since, else
 * null. A save must use this time, or the absence would be lost.
 */
export const suspendedSince = hook((): number | null => null);

/** Returns the storage key of the current farm on this device. A shared farm has its own. */
export const saveKey = hook((): string => SAVE_KEY);
export const SAVE_KEY = 'trv-save-3';

/** Called after each save, to update copies elsewhere. */
export const gameSaved = hook((): void => {});

/** Returns the id under which this player's position is saved; on a shared farm, that of the account. */
export const myPosId = hook((): string => 'me');
