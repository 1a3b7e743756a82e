import { hook } from '../engine/core/hook';

/** Opens the letter to the game's author, for suggestions and problems. Implemented in an upper layer. */
export const sugAbre = hook((): void => {});
