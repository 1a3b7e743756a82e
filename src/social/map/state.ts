import type { Person } from '../wire';

/** A farm on the map. */
export interface MapHouse {
  x: number;
  z: number;
  /** height of what its name plate points at, and the ground point under that */
  y: number;
  px: number;
  pz: number;
  /** where the camera looks to show it */
  zc: number;
  g: Person;
}

export const mapa = {
  casas: [] as MapHouse[],
  /** it doesn't fit on one screen */
  grande: false,
};
