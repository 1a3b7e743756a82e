import { FRAME_STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, updateNetProgressBar } from './crab-net';
import { updateWalkToDoor } from './lead-the-way';
import { preloadCove } from './moss-door';
import { campObraFrame, updateRepairProgressBar } from './repairs';

/** Loads the cove when the player comes near, lets Tonico lead the way there, and continues his repairs and the net. */
FRAME_STEPS.ilha = (dt) => {
  preloadCove();
  updateWalkToDoor(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};

/**
 * Positions the labels ("placas") on the screen: the badge over the boat, and the progress bars over Tonico's repair
 * and the net. Runs after the camera has moved.
 */
FRAME_STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  updateRepairProgressBar();
  updateNetProgressBar();
};
