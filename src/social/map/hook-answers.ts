import { mapCamera } from './camera';
import { continueDrag, endDrag, startDrag } from './dragging';
import { flyTo, isMoving } from './motion';
import { resetNamePlates } from './name-plates';
import { fitPicture, toggleZoom } from './renderer';
import { mapa } from './state';
import * as view from './view';

view.mwCamAjusta.answer(fitPicture);
view.mwPlacasRefaz.answer(resetNamePlates);
view.mwZoom.answer(toggleZoom);
view.isFarView.answer(() => mapCamera.isFar);
view.isMapMoving.answer(isMoving);
view.mwVai.answer((farmIndex) => {
  const farm = mapa.farms[farmIndex];
  if (farm) flyTo({ x: farm.x, z: farm.viewZ });
});
view.mwPointerDown.answer(startDrag);
view.mwPointerMove.answer(continueDrag);
view.mwSolta.answer(endDrag);
