import { hook } from '../engine/core/hook';
import type { KeptPlayerData } from '../engine/core/section';

// Access to the saved game for all modules. `main` implements these functions.

/** Returns the whole farm as one consistent record. */
export const serializeGame = hook((): Record<string, unknown> => ({}));

/** Returns the fields of the saved game that a player keeps on a visit. */
export const fieldsKeptOnVisits = hook((): string[] => []);

/**
 * Loads a farm, also during play: this device's own, a copy from the cloud, the host's, or one to visit. The
 * data is validated, so it may be anything; null starts a new farm. With `_keptPlayerData`, the player keeps what they
 * carry. Throws if the data is no farm, or if it couldn't be loaded completely.
 */
export const applyState = hook(
  (_farm: unknown, _keptPlayerData: KeptPlayerData = false): void => {},
);

/** Simulates production for the time since the game was closed at `_savedAt`, in ms since the epoch. */
export const catchUp = hook((_savedAt?: number): void => {});

/**
 * Returns the time up to which the farm has been simulated, in ms since the epoch, if the page was suspended and hasn't
 * caught up yet. Otherwise returns null. Each save stores this time, so that the production since then can still be
 * added later.
 */
export const pageSuspendedSince = hook((): number | null => null);

/** Returns the storage key of the current farm on this device. A shared farm has its own. */
export const saveKey = hook((): string => SAVE_KEY);
export const SAVE_KEY = 'trv-save-3';

/** Called after each save, even if this device had no room for it. Other modules then upload the farm to the server. */
export const gameSaved = hook((): void => {});

/**
 * Returns the id under which this player's position is saved. On a shared farm, it is the id of the player's account.
 */
export const myPosId = hook((): string => 'me');
