import { STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, updateNetLabel } from './crab-net';
import { updateWalkToDoor } from './lead-the-way';
import { preloadCove } from './moss-door';
import { campObraFrame, updateRepairLabel } from './repairs';

/** Runs the island's part of the story: the way to the cove, the repairs and the net. */
STEPS.ilha = (dt) => {
  preloadCove();
  updateWalkToDoor(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};
STEPS.ilha.visit = 'home';

/** Moves the labels over the boat, the current repair and the net. Runs after the camera has moved. */
STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  updateRepairLabel();
  updateNetLabel();
};
STEPS['placas da ilha'].visit = 'home';
