import { STEPS } from '../../engine/core/steps';
import { barcoMkFrame } from './boat-badge';
import { campRedeFrame, campRedeLabel } from './crab-net';
import { leadFrame } from './lead-the-way';
import { doorFrame } from './moss-door';
import { campObraFrame, campObraLabel } from './repairs';

/** Tonico on his way to the cove, his works on the island, and the net in its water. */
STEPS.ilha = (dt) => {
  doorFrame();
  leadFrame(dt);
  campObraFrame(dt);
  campRedeFrame(dt);
};
STEPS.ilha.visit = 'home';

/** What floats over boats and works, where the camera has come to stand. */
STEPS['placas da ilha'] = () => {
  barcoMkFrame();
  campObraLabel();
  campRedeLabel();
};
STEPS['placas da ilha'].visit = 'home';
