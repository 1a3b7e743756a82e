import { hook } from '../../engine/core/hook';

/** Ends the placing of a building. */
export const cancelPlacing = hook((): void => {});
