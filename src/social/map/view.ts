import { hook } from '../../engine/core/hook';

// Controls of the map. The code behind them is loaded with the first map.

/** Fits the map to the size of the screen. */
export const mwCamAjusta = hook((): void => {});
/** Creates the farms' name plates again, because what they show has changed. */
export const mwPlacasRefaz = hook((): void => {});

/** Switches between the near and the far view. */
export const mwZoom = hook((): void => {});
/** True in the far view. */
export const isFarView = hook((): boolean => false);

/** Moves the camera to a farm, given by its index in `mapa.farms`. */
export const mwVai = hook((_farmIndex: number): void => {});

/** True while the map moves. Heavy work has to wait then, because it would make the map stutter. */
export const isMapMoving = hook((): boolean => false);

// Pointer events on the map: pressed, moved, released or cancelled.
export const mwPointerDown = hook((_e: PointerEvent): void => {});
export const mwPointerMove = hook((_e: PointerEvent): void => {});
export const mwSolta = hook((_e: PointerEvent): void => {});
