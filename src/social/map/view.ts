/** Fits the picture to the screen. */
export const mwCamAjusta = (): void => {};
export const mwPlacasRefaz = (): void => {};

/** From near to far and back. */
export const mwZoom = (): void => {};
export const mwLonge = (): boolean => false;

/** Flies to a farm, by its place in `casas`. */
export const mwVai = (_i: number): void => {};

/** It is dragged, glides or flies: nothing heavy may run beside it. */
export const mwMexendo = (): boolean => false;

// A finger or the mouse on the map: the World's screen passes them on.
export const mwDesce = (_e: PointerEvent): void => {};
export const mwMove = (_e: PointerEvent): void => {};
export const mwSolta = (_e: PointerEvent): void => {};
