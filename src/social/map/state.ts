import type { Person } from '../wire';

/** A farm on the map. */
export interface MapHouse {
  x: number;
  z: number;
  /** the point above which the farm's name plate is shown, in metres */
  namePlateY: number;
  namePlateX: number;
  namePlateZ: number;
  /** z of the camera's target at which the farm is in view */
  cameraTargetZ: number;
  owner: Person;
}

/** The map of all players' farms, as it is shown now. */
export const mapa = {
  farms: [] as MapHouse[],
  /** true if the map is larger than the screen */
  isLargerThanScreen: false,
};
