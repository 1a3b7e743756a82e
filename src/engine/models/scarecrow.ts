/*
 * Builds a scarecrow facing positive z around a wooden cross, from the pole on the ground up to
 * the straw hat. Paired parts come from loops over `side`, which flips both position and rotation
 * to mirror them.
 */
import { Group } from 'three';
import { add, stdMat } from '../core/meshes';
import { gBox, gCone, gCyl, gIco } from '../core/shapes';
import { blRig } from './merge';
import { mats } from './palette';

export const buildScarecrow = () =>
  blRig('espantalho', () => {
    const group = new Group();
    const { wood, sack, straw, band, brown, carrot, red, corn: yellow } = mats();
    const shirt = stdMat(0x5f7fa8);
    add(group, gBox(0.12, 1.9, 0.12), wood, 0, 0.95);
    add(group, gBox(1.4, 0.1, 0.1), wood, 0, 1.45);
    add(group, gBox(0.6, 0.6, 0.3), shirt, 0, 1.35);
    for (const side of [-1, 1]) {
      const sleeve = add(group, gBox(0.3, 0.2, 0.2), shirt, side * 0.42, 1.45);
      // The sign makes the outer end of each sleeve hang down.
      sleeve.rotation.z = -side * 0.12;
      const hand = add(group, gCone(0.08, 0.3, 4), straw, side * 0.78, 1.42, 0, false);
      // A cone points up when created; this quarter turn points the straw outwards on either side.
      hand.rotation.z = (-side * Math.PI) / 2;
    }
    // patches, a scarf, and straw that sticks out below the shirt
    add(group, gBox(0.15, 0.15, 0.02), red, -0.14, 1.22, 0.15, false).rotation.z = 0.2;
    add(group, gBox(0.12, 0.12, 0.02), yellow, 0.16, 1.38, 0.15, false).rotation.z = -0.3;
    add(group, gCyl(0.15, 0.19, 0.1, 9), red, 0, 1.68, 0, false);
    for (const x of [-0.2, 0, 0.2]) {
      add(group, gCone(0.09, 0.2, 4), straw, x, 0.99, 0, false).rotation.x = Math.PI;
    }

    // a friendly face
    add(group, gIco(0.24, 1), sack, 0, 1.9);
    for (const side of [-1, 1]) {
      add(group, gIco(0.035, 1), brown, side * 0.085, 1.94, 0.21, false);
      // The two halves of the mouth rise towards the outside, which makes a smile.
      add(group, gBox(0.055, 0.018, 0.02), brown, side * 0.055, 1.815, 0.215, false).rotation.z =
        side * 0.5;
    }
    add(group, gCone(0.035, 0.14, 6), carrot, 0, 1.885, 0.28, false).rotation.x = Math.PI / 2;

    add(group, gCyl(0.42, 0.42, 0.04, 12), straw, 0, 2.1);
    add(group, gCyl(0.2, 0.24, 0.24, 12), straw, 0, 2.24);
    // Slightly wider than the hat's crown at this height, or the band would vanish inside the
    // straw.
    add(group, gCyl(0.242, 0.25, 0.06, 12), band, 0, 2.15, 0, false);
    return { group };
  });
