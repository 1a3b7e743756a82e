import type { Rect } from './land';

/** A position and a number of quarter turns: 0 faces south (+z), 1 east (+x), 2 north, 3 west. */
export interface Placed {
  x: number;
  z: number;
  rot: number;
}

/** Radius of the world in which players can walk, in metres. */
export const WORLD_R = 72;
/** Size of a bed of the crop grid, in metres: bed (i, j) lies around (1.6 i, 1.6 j). */
export const TILE = 1.6;

export const HOUSE: Placed = { x: -7, z: -7, rot: 0 };
export const WELL: Placed = { x: 3, z: -6, rot: 0 };
export const MARKET = { x: 0, z: 23 };
/** Where the player starts: in front of the house's door, wherever the house is. */
export const START = { x: -7, z: -3.4 };

/** Width and depth of the house in metres, before it is turned. They depend on its level. */
export const houseSize = { w: 3.6, d: 3.2 };

/** Returns the point d metres in front of a building at (x, z). */
export const frontPt = (x: number, z: number, rot = 0, d = 0) => ({
  x: x + Math.sin((rot * Math.PI) / 2) * d,
  z: z + Math.cos((rot * Math.PI) / 2) * d,
});

/** Returns the area that must stay free in front of the door of a house at (x, z). */
export function houseFrontRect(x: number, z: number, rot = 0): Rect {
  const c = frontPt(x, z, rot, houseSize.d / 2 + 1.3);
  const [hx, hz] = rot % 2 ? [1.7, 2.5] : [2.5, 1.7];
  return { x0: c.x - hx, x1: c.x + hx, z0: c.z - hz, z1: c.z + hz };
}

/** Returns the areas where nothing may be built. `skip` is the building that is being moved. */
export function keepClear(skip?: 'casa' | 'poco'): Rect[] {
  const clear: Rect[] = [];
  if (skip !== 'casa') clear.push(houseFrontRect(HOUSE.x, HOUSE.z, HOUSE.rot));
  if (skip !== 'poco') {
    clear.push({ x0: WELL.x - 2, x1: WELL.x + 2, z0: WELL.z - 2, z1: WELL.z + 2 });
  }
  return clear;
}
