/*
 * Furnishes the island with what does not depend on the repairs: the base of the hut, the torches,
 * and the boat with its lamp. Each builder takes what it needs from the `Site`, adds shapes to its
 * lists of pieces, and adds colliders separately, since a shape does not block the player by
 * itself. The exported positions keep models and colliders together.
 */
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { ilhaOldBoat } from '../scenery/boats';
import { ilhaHalo } from '../scenery/halos';
import { ilhaLampPost } from '../scenery/lamp-post';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint } from '../scenery/pieces';
import type { Site } from '../scenery/site';
import { ILHA_HUT, ilhaHutXZ } from './island';

/**
 * The hut indexes this list with `i % 4`, so the list must keep four entries or that divisor must
 * change too.
 */
const OLD_WOOD_COLOURS = [0x7f6a52, 0x6e5a44, 0x8a7458, 0x5e4c3a];

/** Builds the part of grandfather's hut that is always there: stilts, sills, floor and two posts. */
export function buildHutBase({ pieces, random, addCollider }: Site): void {
  const { x, z, yaw } = ILHA_HUT;
  const hutTransform = ilhaMat(x, 0, z, 1, 1, 1, 0, yaw);
  const woodColour = (i: number) => ilhaTint(OLD_WOOD_COLOURS[i % 4] as number, random, 0.05);
  for (const widthSign of [-1, 1]) {
    for (const depthSign of [-1, 1]) {
      ilhaPut(
        pieces,
        gCyl(0.13, 0.16, 0.6, 7),
        woodColour(0),
        ilhaMat(1.9 * widthSign, 0.3, 1.5 * depthSign),
        hutTransform,
      );
    }
  }
  for (const side of [-1, 1]) {
    ilhaPut(pieces, gBox(4, 0.16, 0.18), woodColour(1), ilhaMat(0, 0.56, 1.4 * side), hutTransform);
    ilhaPut(
      pieces,
      gBox(0.18, 1.85, 0.18),
      woodColour(3),
      ilhaMat(-1.9, 1.56, 1.5 * side),
      hutTransform,
    );
  }
  // Boards 3 and 5 are left out, which leaves holes in the floor at x -0.24 and 0.72. The others
  // lie 0.48 m apart and are 0.46 m wide.
  for (const i of [0, 1, 2, 4, 6, 7]) {
    ilhaPut(
      pieces,
      gBox(0.46, 0.08, 3.3),
      woodColour(i),
      ilhaMat(-1.68 + 0.48 * i, 0.68, 0),
      hutTransform,
    );
  }
  for (const [localX, localZ] of [
    [-1.68, -1.2],
    [-1.68, 1.2],
    [1.68, -1.2],
    [1.68, 1.2],
    [0, 0],
  ] as const) {
    // `addCollider` gets no hut transform, so the point is first turned and moved with the hut.
    const point = ilhaHutXZ(localX, localZ);
    addCollider(point.x, point.z, 1.1);
  }
}

/** Positions of the torches, as [x, z]. */
export const TORCH_POSITIONS = [
  [-0.4, -5.2],
  [2.6, -1.6],
  [-3.6, 4.6],
] as const;
/** Position of the lamp at the landing beach, as [x, z]. */
export const BEACH_LAMP_POSITION = [8.4, 4.6] as const;

export function addTorches({
  glowingPieces,
  addPiece,
  addCollider,
  areaContents,
  areaIndex,
}: Site): void {
  for (const [x, z] of TORCH_POSITIONS) {
    addPiece(gCyl(0.05, 0.07, 1.8, 7), 0x6a4a2a, x, 0.9, z);
    addPiece(gCyl(0.15, 0.07, 0.28, 8), 0x4a3220, x, 1.9, z);
    addPiece(gCyl(0.155, 0.155, 0.05, 8), 0xb8a070, x, 1.84, z);
    ilhaPut(glowingPieces, gCone(0.13, 0.5, 7), 0xff9a30, ilhaMat(x, 2.25, z));
    // The pale inner flame is moved 0.07 m towards +z, so that it sticks out of the orange cone
    // instead of being hidden inside it.
    ilhaPut(glowingPieces, gCone(0.075, 0.3, 6), 0xfff0a0, ilhaMat(x, 2.17, z + 0.07));
    ilhaHalo(areaContents.group, areaIndex, x, 2.2, z, 2.6, 0xffa850);
    addCollider(x, z, 0.25);
  }
}

/** Position of grandfather's boat. */
export const OLD_BOAT_POSITION = { x: 6.4, z: 8.9 };

/** Adds grandfather's boat, pulled up on the landing beach, with a post and a lamp. */
export function addOldBoat({
  pieces,
  glowingPieces,
  addPiece,
  addCollider,
  areaContents,
  areaIndex,
}: Site): void {
  const boat = ilhaOldBoat();
  boat.position.set(OLD_BOAT_POSITION.x, -0.06, OLD_BOAT_POSITION.z);
  boat.rotation.set(0, Math.PI + 0.47, 0.1); // its bow on the sand
  areaContents.group.add(boat);
  addPiece(gCyl(0.07, 0.09, 0.9, 7), 0x5a3d26, 3, 0.42, 5.2, 1, 1, 1, 0, 0, 0.12);
  // The rope's far end is a fixed point, as is the next collider. That collider lies on the line
  // of the boat's 0.47 radian turn, 2.2 m towards the bow. Moving `OLD_BOAT_POSITION` moves
  // neither of them.
  ilhaBeam(pieces, gCyl(1, 1, 1, 5), 0xb8a070, 3, 0.7, 5.2, 5.5, 0.8, 7.1, 0.03);
  addCollider(5.4, 6.9, 0.9);
  addCollider(OLD_BOAT_POSITION.x, OLD_BOAT_POSITION.z, 1);
  addCollider(3, 5.2, 0.25);
  ilhaLampPost(pieces, glowingPieces, areaContents.group, areaIndex, ...BEACH_LAMP_POSITION, 2.1);
  addCollider(...BEACH_LAMP_POSITION, 0.3);
}
