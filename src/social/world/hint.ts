import { flag } from '../../engine/core/outside';
import { storedValue } from '../../shell/device';
import { mwPlacasRefaz } from '../map/view';
import { mwDicaSome, redrawWorld } from './state';

/** Whether the player has ever moved the map on this device. */
const savedMoved = storedValue('trv-mundo-arrastou', flag, false);

/** The hint how to move the map, shown until the player has done it once. */
export const moveHint = {
  shown: false,
  show(wanted: boolean) {
    moveHint.shown = wanted && !savedMoved.read();
    redrawWorld();
  },
};

mwDicaSome.answer(() => {
  if (!savedMoved.read()) savedMoved.keep(true);
  if (!moveHint.shown) return;
  moveHint.show(false);
  mwPlacasRefaz();
});
