import type { Rect } from './land';

/** A position, and a rotation as the number of quarter turns: 0 faces south (+z), 1 east (+x), 2 north, 3 west. */
export interface Placement {
  x: number;
  z: number;
  quarterTurns: number;
}

/** Radius of the world in which players can walk, in metres. */
export const WORLD_R = 72;
/** Size of a bed of the crop grid, in metres: bed (i, j) lies around (1.6 i, 1.6 j). */
export const TILE = 1.6;

export const HOUSE: Placement = { x: -7, z: -7, quarterTurns: 0 };
export const WELL: Placement = { x: 3, z: -6, quarterTurns: 0 };
export const MARKET = { x: 0, z: 23 };
/** Where the player starts: in front of the house's door, wherever the house is. */
export const START = { x: -7, z: -3.4 };

/** Width and depth of the house in metres, before it is turned. They depend on its level. */
export const houseSize = { width: 3.6, depth: 3.2 };

/** Returns the point at a distance in metres in front of a building at (x, z). */
export const frontPt = (x: number, z: number, quarterTurns = 0, distance = 0) => ({
  x: x + Math.sin((quarterTurns * Math.PI) / 2) * distance,
  z: z + Math.cos((quarterTurns * Math.PI) / 2) * distance,
});

/** Returns the area that must stay free in front of the door of a house at (x, z). */
export function houseFrontRect(x: number, z: number, quarterTurns = 0): Rect {
  const center = frontPt(x, z, quarterTurns, houseSize.depth / 2 + 1.3);
  const [halfSizeX, halfSizeZ] = quarterTurns % 2 ? [1.7, 2.5] : [2.5, 1.7];
  return {
    x0: center.x - halfSizeX,
    x1: center.x + halfSizeX,
    z0: center.z - halfSizeZ,
    z1: center.z + halfSizeZ,
  };
}

/**
 * Returns the areas at the house's door and around the well, where nothing may be built. Leaves out the area of
 * `movedBuilding`, because the player is moving that building away.
 */
export function keepClear(movedBuilding?: 'casa' | 'poco'): Rect[] {
  const areas: Rect[] = [];
  if (movedBuilding !== 'casa') areas.push(houseFrontRect(HOUSE.x, HOUSE.z, HOUSE.quarterTurns));
  if (movedBuilding !== 'poco') {
    areas.push({ x0: WELL.x - 2, x1: WELL.x + 2, z0: WELL.z - 2, z1: WELL.z + 2 });
  }
  return areas;
}
