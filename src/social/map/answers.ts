import { eye } from './eye';
import { move, press, release } from './hands';
import { flyTo, isMoving } from './motion';
import { fitPicture, zoom } from './picture';
import { renewPlaques } from './plaques';
import { mapa } from './state';
import * as view from './view';

view.mwCamAjusta.answer(fitPicture);
view.mwPlacasRefaz.answer(renewPlaques);
view.mwZoom.answer(zoom);
view.mwLonge.answer(() => eye.far);
view.mwMexendo.answer(isMoving);
view.mwVai.answer((i) => {
  const farm = mapa.casas[i];
  if (farm) flyTo({ x: farm.x, z: farm.zc });
});
view.mwDesce.answer(press);
view.mwMove.answer(move);
view.mwSolta.answer(release);
