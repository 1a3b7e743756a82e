import type { Point } from '../../engine/core/points';
import { randomSource } from '../../engine/core/random';
import { floatText } from '../../engine/effects/floaters';
import { give } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { visita } from '../../social/visit/state';
import { semEstado } from './record';

// Bonuses of the week's theme. Bonus items don't count towards the week's goals.

/** Decides at random whether an item comes twice: in weeks with that theme, with the probability `share`. */
export const isLucky = (theme: string, share: number) =>
  semEstado().ev === theme && !visita.on && netMode() !== 'guest' && randomSource.next() < share;

export function giveBonusItem(k: string, at: Point, text: string) {
  give(k, 1);
  floatText(at, text, 'gold', 1.4);
}
