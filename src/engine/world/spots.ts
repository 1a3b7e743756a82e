import type { Pos } from '../core/points';
import type { Rect } from './land';

/** A mark on the ground. To use a spot, the player stands on it and faces the point (faceX, faceZ). */
export interface UsePoint {
  /** id of the spot */
  id: string;
  /** only use points have this field, so `'uso' in place` tells them from a `Spot` ("uso" is Portuguese for "use") */
  uso: true;
  x: number;
  z: number;
  radius: number;
  faceX: number;
  faceZ: number;
}

/** An upright cylinder that the player can point at; sizes in metres. */
export interface SpotBody {
  radius: number;
  height: number;
  /** its centre, if that isn't where the spot is */
  position?: Pos;
}

/** A point in the world where the player can use something. */
export interface Spot {
  /** the kind of spot ("poco"), or its kind and what it refers to ("terreno:1,0") */
  id: string;
  x: number;
  z: number;
  /** radius in metres: a click on the ground within it selects the spot, and it can be used from a step further away */
  radius: number;
  /** title that is shown at the spot */
  label: string;
  /** line below the title that says what the player can do */
  hint: string | (() => string);
  /** area that is used instead of the circle */
  rect?: Rect;
  /**
   * the shape that the player can point at, if it isn't the usual one for the spot's kind. A boat, for example, lies
   * beside its spot.
   */
  body?: SpotBody;
  /** only for sale signs: the direction away from the farm's fence */
  directionFromFarm?: [dx: number, dz: number];
  /** "without near" (Portuguese): the Use action ignores the spot, so the player has to point at it */
  semPerto?: boolean;
  /**
   * where the player has to stand to use the spot; null if that doesn't matter, undefined until it has been computed
   */
  usePoint?: UsePoint | null;
}

/** The farm's spots. Where two overlap, pointing selects the first one. */
export const spots: Spot[] = [];

export const findSpot = (id: string) => spots.find((spot) => spot.id === id);
