import { STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, campRedeLabel } from './crab-net';
import { leadFrame } from './lead-the-way';
import { doorFrame } from './moss-door';
import { campObraFrame, campObraLabel } from './repairs';

/** Runs the island's part of the story: the way to the cove, the repairs and the net. */
STEPS.ilha = (dt) => {
  doorFrame();
  leadFrame(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};
STEPS.ilha.visit = 'home';

/** Moves the labels over boats, repairs and net. Runs after the camera has moved. */
STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  campObraLabel();
  campRedeLabel();
};
STEPS['placas da ilha'].visit = 'home';
