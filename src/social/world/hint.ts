import { booleanSchema } from '../../engine/core/schemas';
import { storedValue } from '../../shell/device';
import { mwPlacasRefaz } from '../map/view';
import { mwDicaSome, redrawWorldScreen } from './state';

/** True if the player has ever moved the map on this device. */
const storedWasMapMoved = storedValue('trv-mundo-arrastou', booleanSchema, false);

/** The hint on how to move the map, shown until the player has moved it once. */
export const moveHint = {
  isShown: false,
  setShown(shouldShow: boolean) {
    moveHint.isShown = shouldShow && !storedWasMapMoved.read();
    redrawWorldScreen();
  },
};

mwDicaSome.answer(() => {
  if (!storedWasMapMoved.read()) storedWasMapMoved.write(true);
  if (!moveHint.isShown) return;
  moveHint.setShown(false);
  mwPlacasRefaz();
});
