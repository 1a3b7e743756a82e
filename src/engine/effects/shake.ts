import { view } from '../core/page';
import { effectForActingPlayer } from '../core/player-effects';

export const cameraShake = {
  /** current strength from 0 to 1; the camera's module reduces it over time */
  strength: 0,
  /** false if the player has switched off camera shake in the settings */
  isEnabled: true,
};

/** Shakes the camera with a strength from 0 to 1, unless it already shakes more strongly. */
export const shake = effectForActingPlayer('shake', (strength: number): void => {
  if (!view.prefersReducedMotion && cameraShake.isEnabled)
    cameraShake.strength = Math.min(1, Math.max(cameraShake.strength, strength));
});
