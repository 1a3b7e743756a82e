import { STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, updateNetLabel } from './crab-net';
import { leadFrame } from './lead-the-way';
import { preloadCove } from './moss-door';
import { campObraFrame, updateRepairLabel } from './repairs';

/** Runs the island's part of the story: the way to the cove, the repairs and the net. */
STEPS.ilha = (dt) => {
  preloadCove();
  leadFrame(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};
STEPS.ilha.visit = 'home';

/** Moves the labels over boats, repairs and net. Runs after the camera has moved. */
STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  updateRepairLabel();
  updateNetLabel();
};
STEPS['placas da ilha'].visit = 'home';
