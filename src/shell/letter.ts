import { hook } from '../engine/core/hook';

/** Opens the letter to who makes the game: an idea, or a cry for help. */
export const sugAbre = hook((): void => {});
