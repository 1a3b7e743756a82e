import { hook } from '../engine/core/hook';
import type { Keep } from '../engine/core/section';

// The saved game as every room may use it. `main` knows its sections and gives the answers.

/** The whole farm as one record, in which every moment fits the others. */
export const serializeGame = hook((): Record<string, unknown> => ({}));

/** The fields of the saved game that a player takes with him on a visit. */
export const carriedFields = hook((): string[] => []);

/**
 * Lays a farm on the world, during play too: this device's own, a cloud copy, a host's or one that
 * is visited. It is read here, so it may be anything; null is a new farm. With `keep` the player
 * stays as he is, with all that he carries. Throws when it is no farm or didn't load whole.
 */
export const applyState = hook((_farm: unknown, _keep: Keep = false): void => {});

/** Moves production on by the time that the game was closed; ms since the epoch. */
export const catchUp = hook((_savedAt?: number): void => {});

/** Until when a farm has lived that stands still; what happens to its page later must not hide the time away. */
export const leftAt = hook((): number | null => null);

/** Where the farm is kept on this device: a shared one has a key of its own. */
export const saveKey = hook((): string => SAVE_KEY);
export const SAVE_KEY = 'trv-save-3';

/** After each saving: copies in other places follow. */
export const saved = hook((): void => {});

/** The id under which this player's place is kept; an account's in a shared farm. */
export const myPosId = hook((): string => 'me');
