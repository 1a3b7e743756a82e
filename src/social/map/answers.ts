import { eye } from './eye';
import { continueDrag, endDrag, startDrag } from './hands';
import { flyTo, isMoving } from './motion';
import { fitPicture, toggleZoom } from './picture';
import { resetPlaques } from './plaques';
import { mapa } from './state';
import * as view from './view';

view.mwCamAjusta.answer(fitPicture);
view.mwPlacasRefaz.answer(resetPlaques);
view.mwZoom.answer(toggleZoom);
view.isFarView.answer(() => eye.far);
view.isMapMoving.answer(isMoving);
view.mwVai.answer((i) => {
  const farm = mapa.casas[i];
  if (farm) flyTo({ x: farm.x, z: farm.zc });
});
view.mwDesce.answer(startDrag);
view.mwMove.answer(continueDrag);
view.mwSolta.answer(endDrag);
