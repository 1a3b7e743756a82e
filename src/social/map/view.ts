import { hook } from '../../engine/core/hook';

// How the map is looked at and handled. Who does it comes with the first map.

/** Fits the picture to the screen. */
export const mwCamAjusta = hook((): void => {});
export const mwPlacasRefaz = hook((): void => {});

/** From near to far and back. */
export const mwZoom = hook((): void => {});
export const mwLonge = hook((): boolean => false);

/** Flies to a farm, by its place in `casas`. */
export const mwVai = hook((_i: number): void => {});

/** It is dragged, glides or flies: nothing heavy may run beside it. */
export const mwMexendo = hook((): boolean => false);

// A finger or the mouse on the map: the World's screen passes them on.
export const mwDesce = hook((_e: PointerEvent): void => {});
export const mwMove = hook((_e: PointerEvent): void => {});
export const mwSolta = hook((_e: PointerEvent): void => {});
