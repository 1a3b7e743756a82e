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

/** Builds the map of these people's farms; false where it can't be drawn. */
export const mwMonta = (_people: readonly Person[]): boolean => false;

/** Gives back what the map took. */
export const mwLimpa = (): void => {};
