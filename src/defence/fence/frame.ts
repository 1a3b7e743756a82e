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
    /** 1 once the player has been told what the hammer is for */
    dicaMartelo: number;
  }
}

/** Animates the pieces that are shaking after a blow. */
function tremors(dt: number) {
  for (const p of shaking) {
    p.shakeT = Math.max(0, p.shakeT - dt);
    tremble(p);
    if (!p.shakeT) shaking.delete(p);
  }
}

/** Remembers that the hint was shown, because on a shared farm the host's profile overwrites the counter. */
const hint = { given: false };

/** Explains once what the hammer is for. */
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

// runs after the camera has moved, otherwise the labels would lag one frame behind
STEPS['placas da cerca'] = () => {
  showWork();
  fenceLabels();
};
