import type { Point3D } from '../../engine/core/points';
import { randomSource } from '../../engine/core/random';
import { floatText } from '../../engine/effects/floaters';
import { give } from '../../farm/bag';
import { isGuestOrVisitor } from '../../social/visit/state';
import { semEstado } from './record';

// Bonuses of the week's theme. Bonus items don't count towards the week's goals.

/** Decides at random whether the player gets an extra item. Always false in weeks with another theme (`ev`). */
export const winsBonusItem = (themeKey: string, probability: number) =>
  semEstado().ev === themeKey && !isGuestOrVisitor() && randomSource.next() < probability;

/** Gives the player one extra item, and shows `text` at `point`. */
export function giveBonusItem(item: string, point: Point3D, text: string) {
  give(item, 1);
  floatText(point, text, 'gold', 1.4);
}
