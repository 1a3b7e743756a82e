/*
 * Connects the hooks declared in `view` to the map functions that carry them out, once this module
 * is imported.
 */
import { mapCamera } from './camera';
import { continueDrag, endDrag, startDrag } from './dragging';
import { flyCameraTo, isMapMoving } from './motion';
import { resetNamePlates } from './name-plates';
import { fitMapToScreen, toggleFarView } from './renderer';
import { mapa } from './state';
import * as view from './view';

view.mwCamAjusta.answer(fitMapToScreen);
view.mwPlacasRefaz.answer(resetNamePlates);
view.mwZoom.answer(toggleFarView);
// Wrapped in a function so that the flag is read at each call, not once at import.
view.isFarView.answer(() => mapCamera.isFar);
view.isMapMoving.answer(isMapMoving);
// An index without a farm is ignored.
view.mwVai.answer((farmIndex) => {
  const farm = mapa.farms[farmIndex];
  if (farm) flyCameraTo({ x: farm.x, z: farm.cameraTargetZ });
});
view.mapPointerDown.answer(startDrag);
view.mapPointerMove.answer(continueDrag);
view.mwSolta.answer(endDrag);
