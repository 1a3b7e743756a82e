import { readText, writeText } from '../../shell/device';
import { mwPlacasRefaz } from '../map/view';
import { mwDesenha, mwDicaSome } from './state';

/** The player has moved the map on this device. */
const MW_ARRASTOU = 'trv-mundo-arrastou';

/** How one moves the map: shown until it has been done once. */
export const hint = {
  shown: false,
  show(wanted: boolean) {
    hint.shown = wanted && readText(MW_ARRASTOU) === null;
    mwDesenha();
  },
};

mwDicaSome.answer(() => {
  if (readText(MW_ARRASTOU) === null) writeText(MW_ARRASTOU, '1');
  if (!hint.shown) return;
  hint.show(false);
  mwPlacasRefaz();
});
