import { view } from '../core/page';
import { shown } from '../core/shown';

export const quake = {
  /** present strength, 0 to 1; the camera's module lets it fade */
  amount: 0,
  /** the player has left camera shake on in the settings */
  wanted: true,
};

/** Shakes the camera with a strength from 0 to 1, unless it already shakes more. */
export const shake = shown('shake', (a: number): void => {
  if (!view.reduceMotion && quake.wanted) quake.amount = Math.min(1, Math.max(quake.amount, a));
});
