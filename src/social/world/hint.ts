import { flag } from '../../engine/core/outside';
import { remembered } from '../../shell/device';
import { mwPlacasRefaz } from '../map/view';
import { mwDesenha, mwDicaSome } from './state';

/** Whether the player has ever moved the map on this device. */
const moved = remembered('trv-mundo-arrastou', flag, false);

/** The hint how to move the map, shown until the player has done it once. */
export const hint = {
  shown: false,
  show(wanted: boolean) {
    hint.shown = wanted && !moved.read();
    mwDesenha();
  },
};

mwDicaSome.answer(() => {
  if (!moved.read()) moved.keep(true);
  if (!hint.shown) return;
  hint.show(false);
  mwPlacasRefaz();
});
