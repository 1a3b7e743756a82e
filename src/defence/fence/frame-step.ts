import { FRAME_STEPS } from '../../engine/core/steps';
import { toast } from '../../farm/page';
import { profile } from '../../shell/profile/profile';
import { shakingPieces } from './fence';
import { swingGates } from './gates';
import { fenceOn } from './hammer';
import { fenceWorkFrame, hammering, showWorkProgress } from './hammering';
import { fenceLabels } from './labels';
import { shakeModel } from './look';

declare module '../../farm/money' {
  interface Counters {
    /** 1 once the player has been told what the hammer is for */
    dicaMartelo: number;
  }
}

/** Animates the pieces that are shaking after a blow. */
function shakePieces(dt: number) {
  for (const piece of shakingPieces) {
    piece.shakeTime = Math.max(0, piece.shakeTime - dt);
    shakeModel(piece);
    if (!piece.shakeTime) shakingPieces.delete(piece);
  }
}

/**
 * Whether the hint about the hammer was shown. The counter `dicaMartelo` isn't enough: on a guest's device the host's
 * counters replace it.
 */
const hammerHint = { wasShown: false };

/** Explains once what the hammer is for. */
function explainHammer() {
  if (hammerHint.wasShown || !fenceOn() || hammering.currentWork || profile.stats.dicaMartelo)
    return;
  hammerHint.wasShown = true;
  profile.stats.dicaMartelo = 1;
  toast(
    'Martelo na mão: a cerca mostra a vida. Toque num pedaço para consertar, melhorar ou pôr portão.',
  );
}

FRAME_STEPS.cerca = (dt) => {
  swingGates(dt);
  shakePieces(dt);
  explainHammer();
  fenceWorkFrame(dt);
};

// runs after the camera has moved, otherwise the labels would lag one frame behind
FRAME_STEPS['placas da cerca'] = () => {
  showWorkProgress();
  fenceLabels();
};
