import { view } from '../core/page';
import { shown } from '../core/shown';

export const quake = {
  /** how much the camera shakes now, 0 to 1; the camera lets it die away */
  amount: 0,
  /** the player's setting */
  wanted: true,
};

/** Asks for a shake of strength 0 to 1; a weaker one than the present changes nothing. */
export const shake = shown('shake', (a: number): void => {
  if (!view.reduceMotion && quake.wanted) quake.amount = Math.min(1, Math.max(quake.amount, a));
});
