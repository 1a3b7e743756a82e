import type { Point } from '../../engine/core/points';
import { chance } from '../../engine/core/random';
import { floatText } from '../../engine/effects/floaters';
import { give } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { visita } from '../../social/visit/state';
import { semEstado } from './record';

// What a week makes better. What comes on top doesn't count for its steps.

/** In a week of that theme, such a share of what is won comes twice. */
export const lucky = (theme: string, share: number) =>
  semEstado().ev === theme && !visita.on && netMode() !== 'guest' && chance.next() < share;

export function extra(k: string, at: Point, text: string) {
  give(k, 1);
  floatText(at, text, 'gold', 1.4);
}
