import { hook } from '../engine/core/hook';

/** Opens the letter to the game's author, for suggestions and problems. */
export const sugAbre = hook((): void => {});
