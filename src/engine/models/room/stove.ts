import type { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gBox, gCyl, gTorus } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import { smooth } from '../palette';
import type { RoomMats } from './colours';

/** Height in metres at which the pot stands. */
export const POT_Y = 1.08;

/** Adds the wood stove. `fire` is the glow behind its door; `pot` is shown while something is cooking. */
export function stoveModel(g: Group, m: RoomMats) {
  const fire = smooth(0x5a2a10, { emissive: 0xff7a2a, emissiveIntensity: 0 });
  for (const x of [-0.68, 0.68]) {
    for (const z of [-0.34, 0.34]) add(g, gCyl(0.06, 0.045, 0.16, 8), m.ironD, x, 0.08, z);
  }
  add(g, roundedBox(1.6, 0.84, 0.9, 0.05), m.iron, 0, 0.57, 0);
  add(g, roundedBox(1.72, 0.08, 1, 0.03), m.ironD, 0, 1.01, 0);
  for (const x of [-0.42, 0.42]) {
    add(g, gCyl(0.24, 0.24, 0.02, 20), m.iron, x, 1.055, 0, false);
    add(g, gTorus(0.17, 0.012, 20), m.ironD, x, 1.065, 0, false).rotation.x = Math.PI / 2;
  }
  // the fire door: a frame, the glow behind four bars, and a handle
  add(g, roundedBox(0.94, 0.56, 0.05, 0.02), m.ironD, 0, 0.62, 0.45);
  add(g, gBox(0.8, 0.44, 0.02), fire, 0, 0.62, 0.475, false);
  for (const x of [-0.24, -0.08, 0.08, 0.24]) {
    add(g, gBox(0.03, 0.44, 0.02), m.ironD, x, 0.62, 0.49, false);
  }
  add(g, gBox(0.84, 0.03, 0.02), m.ironD, 0, 0.62, 0.492, false);
  add(g, ball(0.04, 10, 8), m.gold, 0.42, 0.62, 0.52, false);
  add(g, gCyl(0.022, 0.022, 1.3, 8), m.gold, 0, 0.95, 0.53, false).rotation.z = Math.PI / 2;
  // a cloth dries on the rail
  add(g, gBox(0.26, 0.26, 0.02), m.sheet, -0.5, 0.83, 0.555, false);
  add(g, gBox(0.26, 0.03, 0.024), m.red, -0.5, 0.75, 0.556, false);

  add(g, gCyl(0.12, 0.12, 2.2, 14), m.iron, 0.42, 2.1, -0.3);
  add(g, gCyl(0.16, 0.16, 0.08, 14), m.ironD, 0.42, 1.09, -0.3);
  add(g, gCyl(0.145, 0.145, 0.06, 14), m.ironD, 0.42, 2.3, -0.3, false);

  // firewood beside the stove
  for (const [x, y] of [
    [-1.02, 0.1],
    [-1.02, 0.28],
  ] as const) {
    for (const z of [-0.2, 0.02]) {
      const log = add(g, gCyl(0.09, 0.09, 0.5, 9), m.woodD, x, y, z + (y > 0.2 ? 0.1 : 0));
      log.rotation.set(Math.PI / 2, 0, 0);
      log.scale.y = 0.9;
    }
  }

  const pot = addGroup(g, [-0.42, POT_Y, 0]);
  add(pot, gCyl(0.25, 0.21, 0.26, 20), m.iron, 0, 0.13, 0);
  add(pot, gCyl(0.26, 0.26, 0.03, 20), m.ironD, 0, 0.27, 0);
  add(pot, ball(0.035, 10, 8), m.gold, 0, 0.31, 0, false);
  for (const side of [1, -1]) {
    add(pot, gTorus(0.05, 0.016, 10), m.ironD, 0.26 * side, 0.2, 0, false);
  }
  return { fire, pot };
}
