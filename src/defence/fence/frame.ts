import { STEPS } from '../../engine/core/steps';
import { toast } from '../../farm/page';
import { profile } from '../../shell/profile/profile';
import { checkCard } from './card';
import { shaking } from './fence';
import { swingGates } from './gates';
import { fenceOn } from './hammer';
import { fenceLabels } from './labels';
import { tremble } from './look';
import { fenceWorkFrame, hammering, showWork } from './work';

declare module '../../farm/money' {
  interface Counters {
    /** what the hammer is for has been told */
    dicaMartelo: number;
  }
}

/** Lets the pieces tremble that were struck. */
function tremors(dt: number) {
  for (const p of shaking) {
    p.shakeT = Math.max(0, p.shakeT - dt);
    tremble(p);
    if (!p.shakeT) shaking.delete(p);
  }
}

/** On a shared farm the host's profile would bring it back. */
const hint = { given: false };

/** Says once what the hammer is for. */
function firstTime() {
  if (hint.given || !fenceOn() || hammering.now || profile.stats.dicaMartelo) return;
  hint.given = true;
  profile.stats.dicaMartelo = 1;
  toast(
    'Martelo na mão: a cerca mostra a vida. Toque num pedaço para consertar, melhorar ou pôr portão.',
  );
}

STEPS.cerca = (dt) => {
  swingGates(dt);
  tremors(dt);
  firstTime();
  fenceWorkFrame(dt);
  checkCard();
};
STEPS.cerca.visit = 'owner';

// after the camera, or they would lag behind it
STEPS['placas da cerca'] = () => {
  showWork();
  fenceLabels();
};
