import { STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, updateNetProgressBar } from './crab-net';
import { updateWalkToDoor } from './lead-the-way';
import { preloadCove } from './moss-door';
import { campObraFrame, updateRepairProgressBar } from './repairs';

/** Runs the island's part of the story: the way to the cove, the repairs and the net. */
STEPS.ilha = (dt) => {
  preloadCove();
  updateWalkToDoor(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};
STEPS.ilha.visit = 'home';

/** Moves the boat's badge and the progress bars of repair and net. Runs after the camera has moved. */
STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  updateRepairProgressBar();
  updateNetProgressBar();
};
STEPS['placas da ilha'].visit = 'home';
