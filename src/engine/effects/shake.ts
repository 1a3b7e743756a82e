import { hook } from '../core/hook';
import { view } from '../core/page';

export const quake = {
  /** how much the camera shakes now, 0 to 1; the camera lets it die away */
  amount: 0,
  /** the player's setting */
  wanted: true,
};

/** Asks for a shake of strength 0 to 1; a weaker one than the present changes nothing. */
export const shake = hook((a: number): void => {
  if (!view.reduceMotion && quake.wanted) quake.amount = Math.min(1, Math.max(quake.amount, a));
});
