import { flag } from '../../engine/core/outside';
import { remembered } from '../../shell/device';
import { mwPlacasRefaz } from '../map/view';
import { mwDesenha, mwDicaSome } from './state';

/** The player has moved the map on this device. */
const moved = remembered('trv-mundo-arrastou', flag, false);

/** How one moves the map: shown until it has been done once. */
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
