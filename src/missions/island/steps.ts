import { FRAME_STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, updateNetProgressBar } from './crab-net';
import { updateWalkToDoor } from './lead-the-way';
import { preloadCove } from './moss-door';
import { campObraFrame, updateRepairProgressBar } from './repairs';

/** Runs the island's part of the story: the way to the cove, the repairs and the net. */
FRAME_STEPS.ilha = (dt) => {
  preloadCove();
  updateWalkToDoor(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};
FRAME_STEPS.ilha.visitMode = 'home'; // pauses while the player visits another farm

/**
 * Moves what is shown over things on the island ("placas"): the boat's badge and the progress bars of repair and net.
 * Runs after the camera has moved.
 */
FRAME_STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  updateRepairProgressBar();
  updateNetProgressBar();
};
FRAME_STEPS['placas da ilha'].visitMode = 'home'; // pauses while the player visits another farm
