/*
 * Builds a wood stove that stands on y 0 with its door towards positive z, and returns the two
 * parts that change while the game runs. The fire has a material of its own, so its glow can vary
 * without touching the shared room materials. The pot is a separate group on the left plate, so it
 * can be shown or hidden as a whole.
 */
import type { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gBox, gCyl, torusGeometry } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import { smooth } from '../palette';
import type { RoomMaterials } from './room-mats';

/** Height in metres at which the pot stands. */
export const POT_Y = 1.08;

/** Adds the wood stove. `fire` is the glow behind its door; `pot` is shown while something is cooking. */
export function addStove(group: Group, materials: RoomMaterials) {
  // With intensity 0 the stove starts cold and shows only the dark brown; raising the intensity
  // brings out the orange.
  const fireMaterial = smooth(0x5a2a10, { emissive: 0xff7a2a, emissiveIntensity: 0 });
  for (const x of [-0.68, 0.68]) {
    for (const z of [-0.34, 0.34])
      add(group, gCyl(0.06, 0.045, 0.16, 8), materials.darkIron, x, 0.08, z);
  }
  add(group, roundedBox(1.6, 0.84, 0.9, 0.05), materials.iron, 0, 0.57, 0);
  add(group, roundedBox(1.72, 0.08, 1, 0.03), materials.darkIron, 0, 1.01, 0);
  // The rings reach y 1.077, just below POT_Y, so the pot rests on them without sinking in. A
  // torus stands upright when created, hence the quarter turn.
  for (const x of [-0.42, 0.42]) {
    add(group, gCyl(0.24, 0.24, 0.02, 20), materials.iron, x, 1.055, 0, false);
    add(group, torusGeometry(0.17, 0.012, 20), materials.darkIron, x, 1.065, 0, false).rotation.x =
      Math.PI / 2;
  }
  // the fire door: a frame, the glow behind four bars, and a handle
  add(group, roundedBox(0.94, 0.56, 0.05, 0.02), materials.darkIron, 0, 0.62, 0.45);
  // The glow ends at z 0.485, between the frame at 0.475 and the bars at 0.5, so it shows only
  // behind the bars.
  add(group, gBox(0.8, 0.44, 0.02), fireMaterial, 0, 0.62, 0.475, false);
  for (const x of [-0.24, -0.08, 0.08, 0.24]) {
    add(group, gBox(0.03, 0.44, 0.02), materials.darkIron, x, 0.62, 0.49, false);
  }
  add(group, gBox(0.84, 0.03, 0.02), materials.darkIron, 0, 0.62, 0.492, false);
  add(group, ball(0.04, 10, 8), materials.gold, 0.42, 0.62, 0.52, false);
  add(group, gCyl(0.022, 0.022, 1.3, 8), materials.gold, 0, 0.95, 0.53, false).rotation.z =
    Math.PI / 2;
  // a cloth dries on the rail
  add(group, gBox(0.26, 0.26, 0.02), materials.sheet, -0.5, 0.83, 0.555, false);
  add(group, gBox(0.26, 0.03, 0.024), materials.red, -0.5, 0.75, 0.556, false);

  // Centred at 2.1 with a length of 2.2, the pipe ends at 3.2, the height of the room's walls.
  add(group, gCyl(0.12, 0.12, 2.2, 14), materials.iron, 0.42, 2.1, -0.3);
  add(group, gCyl(0.16, 0.16, 0.08, 14), materials.darkIron, 0.42, 1.09, -0.3);
  add(group, gCyl(0.145, 0.145, 0.06, 14), materials.darkIron, 0.42, 2.3, -0.3, false);

  // firewood beside the stove
  for (const [x, y] of [
    [-1.02, 0.1],
    [-1.02, 0.28],
  ] as const) {
    for (const z of [-0.2, 0.02]) {
      const log = add(
        group,
        gCyl(0.09, 0.09, 0.5, 9),
        materials.darkWood,
        x,
        y,
        z + (y > 0.2 ? 0.1 : 0),
      );
      log.rotation.set(Math.PI / 2, 0, 0);
      // Scaling acts before the rotation, along the log's own axis, so it shortens the log from
      // 0.5 to 0.45 m and leaves its thickness alone.
      log.scale.y = 0.9;
    }
  }

  const pot = addGroup(group, [-0.42, POT_Y, 0]);
  add(pot, gCyl(0.25, 0.21, 0.26, 20), materials.iron, 0, 0.13, 0);
  add(pot, gCyl(0.26, 0.26, 0.03, 20), materials.darkIron, 0, 0.27, 0);
  add(pot, ball(0.035, 10, 8), materials.gold, 0, 0.31, 0, false);
  for (const side of [1, -1]) {
    add(pot, torusGeometry(0.05, 0.016, 10), materials.darkIron, 0.26 * side, 0.2, 0, false);
  }
  return { fire: fireMaterial, pot };
}
