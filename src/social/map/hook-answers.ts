import { mapCamera } from './camera';
import { continueDrag, endDrag, startDrag } from './dragging';
import { flyTo, isMoving } from './motion';
import { resetNamePlates } from './name-plates';
import { fitMapToScreen, toggleZoom } from './renderer';
import { mapa } from './state';
import * as view from './view';

view.mwCamAjusta.answer(fitMapToScreen);
view.mwPlacasRefaz.answer(resetNamePlates);
view.mwZoom.answer(toggleZoom);
view.isFarView.answer(() => mapCamera.isFar);
view.isMapMoving.answer(isMoving);
view.mwVai.answer((farmIndex) => {
  const farm = mapa.farms[farmIndex];
  if (farm) flyTo({ x: farm.x, z: farm.cameraTargetZ });
});
view.mapPointerDown.answer(startDrag);
view.mapPointerMove.answer(continueDrag);
view.mwSolta.answer(endDrag);
