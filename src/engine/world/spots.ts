import type { Pos } from '../core/points';
import type { Rect } from './land';

/** The mark on the ground on which a player stands to use something, and the point that they face then. */
export interface UsePoint {
  /** id of the spot */
  id: string;
  uso: true;
  x: number;
  z: number;
  r: number;
  fx: number;
  fz: number;
}

/** The shape to point at with the mouse: its radius and height in metres, and its position if it isn't on the spot. */
export type Body = readonly [r: number, tall: number, at?: Pos];

/** A point in the world where the player can use something. */
export interface Spot {
  /** a kind ("poco"), or a kind and what it refers to ("terreno:1,0") */
  id: string;
  x: number;
  z: number;
  /** radius in metres of the circle around it that the player can point at, or use it from */
  r: number;
  /** the two lines of the hint */
  label: string;
  sub: string | (() => string);
  /** area that is used instead of the circle */
  rect?: Rect;
  /** what can be pointed at, if the spot's kind doesn't define it, such as the boat beside the pier */
  body?: Body;
  /** only for sale signs: the direction away from the farm's fence */
  out?: [dx: number, dz: number];
  /** the player has to point at it; walking up to it does nothing */
  semPerto?: boolean;
  /** where the player has to stand to use it; null if they can use it from all around, undefined until that is known */
  u?: UsePoint | null;
}

/** The farm's spots. Where two overlap, pointing selects the first one. */
export const spots: Spot[] = [];

export const spotOf = (id: string) => spots.find((s) => s.id === id);
