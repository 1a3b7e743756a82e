import { view } from '../core/page';
import { playerEffect } from '../core/shown';

export const cameraShake = {
  /** present strength, 0 to 1; the camera's module lets it fade */
  amount: 0,
  /** the player has left camera shake on in the settings */
  wanted: true,
};

/** Shakes the camera with a strength from 0 to 1, unless it already shakes more. */
export const shake = playerEffect('shake', (a: number): void => {
  if (!view.reduceMotion && cameraShake.wanted)
    cameraShake.amount = Math.min(1, Math.max(cameraShake.amount, a));
});
