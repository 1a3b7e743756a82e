import type { Person } from '../wire';

/** A farm on the map. */
export interface MapHouse {
  x: number;
  z: number;
  /** the point below its name plate: height, and position on the ground */
  y: number;
  px: number;
  pz: number;
  /** z of the camera's target that shows the farm */
  zc: number;
  g: Person;
}

export const mapa = {
  casas: [] as MapHouse[],
  /** the map is larger than the screen */
  grande: false,
};
