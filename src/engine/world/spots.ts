import type { Pos } from '../core/points';
import type { Rect } from './land';

/** The mark on the ground on which a player stands to use something, and the point he faces then. */
export interface UsePoint {
  /** the spot's */
  id: string;
  uso: true;
  x: number;
  z: number;
  r: number;
  fx: number;
  fz: number;
}

/** What stands up and can be pointed at: its radius and height in metres, and where, if not on the spot. */
export type Body = readonly [r: number, tall: number, at?: Pos];

/** A place where the player can do something. */
export interface Spot {
  /** a kind ("poco"), or a kind, a colon and a reference ("terreno:1,0") */
  id: string;
  x: number;
  z: number;
  /** radius in metres, for pointing and for reach */
  r: number;
  /** the two lines of the hint */
  label: string;
  sub: string | (() => string);
  /** replaces the circle */
  rect?: Rect;
  /** what is pointed at for it, if its kind doesn't say: a boat beside its pier */
  body?: Body;
  /** on sale signs: away from the farm's fence */
  out?: [dx: number, dz: number];
  /** reacts to pointing only */
  semPerto?: boolean;
  /** where it is used from, instead of all around it; null: from all around, for good */
  u?: UsePoint | null;
}

/** The farm's spots. Where areas overlap, pointing takes the first. */
export const spots: Spot[] = [];

export const spotOf = (id: string) => spots.find((s) => s.id === id);
