import { Group, type MeshStandardMaterial } from 'three';
import * as v from 'valibot';
import { hook } from '../core/hook';
import { finiteNumber, integer, orDefault } from '../core/schemas';
import { section } from '../core/section';
import { setFields } from '../core/set';
import type { BoxCollider, CircleCollider } from './colliders';
import { frontPt, HOUSE, houseSize, type Placement, START, WELL } from './landmarks';
import { doorCircle, wellCircle } from './roads';
import { findSpot } from './spots';

/** The farm house in the world. The model of its present level is a child of the group. */
export const farmHouse = {
  group: new Group(),
  /** its collider */
  obs: { rect: true, x0: 0, x1: 0, z0: 0, z1: 0, canMove: true } as BoxCollider,
};

export const well = {
  group: new Group(),
  /** material of the roof, whose colour shows the well's level; null until the world is built */
  roof: null as MeshStandardMaterial | null,
  /** its collider */
  obs: { x: WELL.x, z: WELL.z, radius: 1.05, canMove: true } as CircleCollider,
};

/**
 * Moves the house, with its collider and the spots where the player can use it. Doesn't check whether there is room.
 */
export const moveHouse = hook((x: number, z: number, quarterTurns = 0): void => {
  setFields(HOUSE, { x, z, quarterTurns });
  const { width, depth } = houseSize;
  setFields(START, frontPt(x, z, quarterTurns, depth / 2 + 1.4));
  const doorstep = frontPt(x, z, quarterTurns, depth / 2 + 0.5);
  doorCircle.set(doorstep.x, doorstep.z, 0.45);
  farmHouse.group.position.set(x, 0, z);
  farmHouse.group.rotation.y = (quarterTurns * Math.PI) / 2;
  const halfSizeX = (quarterTurns % 2 ? depth : width) / 2 - 0.1;
  const halfSizeZ = (quarterTurns % 2 ? width : depth) / 2 - 0.1;
  const rect = { x0: x - halfSizeX, x1: x + halfSizeX, z0: z - halfSizeZ, z1: z + halfSizeZ };
  setFields(farmHouse.obs, rect);
  const doorSpot = findSpot('casa');
  if (doorSpot) setFields(doorSpot, frontPt(x, z, quarterTurns, depth / 2 + 0.5));
  const houseSpot = findSpot('casainfo');
  if (houseSpot) setFields(houseSpot, { x, z, rect });
});

/** Moves the well, with its collider and the spot where the player can use it. Doesn't check whether there is room. */
export const moveWell = hook((x: number, z: number, quarterTurns = 0): void => {
  setFields(WELL, { x, z, quarterTurns });
  wellCircle.set(x, z, 0.75);
  well.group.position.set(x, 0, z);
  well.group.rotation.y = (quarterTurns * Math.PI) / 2;
  setFields(well.obs, { x, z });
  const spot = findSpot('poco');
  if (spot) setFields(spot, { x, z });
});

const placementSchema = v.object({
  x: finiteNumber(-100, 100),
  z: finiteNumber(-100, 100),
  rot: orDefault(integer(0, 3), 0),
});
const placementOf = ({ x, z, quarterTurns }: Placement) => ({ x, z, rot: quarterTurns });

export const houseSection = section({
  read: placementSchema,
  write: () => placementOf(HOUSE),
  load: (saved = { x: -7, z: -7, rot: 0 }) => moveHouse(saved.x, saved.z, saved.rot),
});
export const wellSection = section({
  read: placementSchema,
  write: () => placementOf(WELL),
  load: (saved = { x: 3, z: -6, rot: 0 }) => moveWell(saved.x, saved.z, saved.rot),
});
