/*
 * Builds a pig that faces +z, out of simple shapes. All parts hang from `body`, which is in
 * `root`; the head and the legs have groups of their own, so they can turn separately. Being young
 * changes no sizes here: it only leaves out the boar's parts.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gCone, gCyl, torusGeometry } from '../core/shapes';
import { addFourLegs, animalMats, animalModelKey, cuteEye, roundedBox } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/** Returns a pig; a boar has tusks and a dark stripe along its back. */
export const buildPig = (isMale = false, isYoung = false): AnimalRig =>
  blRig(animalModelKey('porco', isMale && !isYoung, isYoung), (): AnimalRig => {
    const materials = animalMats();
    const skin = smooth(0xf4a9a8);
    const dark = smooth(0xe0868a);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.62, 0.52, 0.95, 0.2), skin, 0, 0.62, 0);
    add(body, ball(0.3, 16, 12), skin, 0, 0.56, 0.02, false).scale.set(1, 0.85, 1.35);
    const tail = addGroup(body, [0, 0.76, -0.5], [0, Math.PI / 2, 0]);
    add(tail, torusGeometry(0.07, 0.02, 14, 5), dark, 0, 0, 0, false);

    const head = addGroup(body, [0, 0.7, 0.5]);
    add(head, roundedBox(0.46, 0.42, 0.36, 0.15), skin, 0, 0.02, 0.08);
    // The quarter turn lays the cylinder along z with its narrower end in front. That end is at
    // 0.29 + 0.06 = 0.35, so the nostrils, centred at 0.345, stick out of it by about 8 mm.
    const snout = add(head, gCyl(0.12, 0.135, 0.12, 16), dark, 0, -0.05, 0.29);
    snout.rotation.x = Math.PI / 2;
    for (const side of [1, -1]) {
      add(head, ball(0.026, 8, 6), materials.black, 0.05 * side, -0.045, 0.345, false).scale.z =
        0.5;
      cuteEye(head, 0.13 * side, 0.08, 0.235, 0.036, side);
      add(head, ball(0.05, 10, 8), dark, 0.19 * side, -0.04, 0.2, false).scale.set(0.7, 0.6, 0.4);
      const ear = addGroup(head, [0.16 * side, 0.22, 0.1], [0.5, 0, -0.35 * side]);
      add(ear, gCone(0.1, 0.2, 4), skin, 0, 0.04, 0).scale.z = 0.45;
      add(ear, gCone(0.06, 0.14, 4), dark, 0, 0.02, 0.03, false).scale.z = 0.3;
    }

    // The key given to `blRig` uses the same condition: a young male shares the key of a young
    // female, so the two must not differ in shape. Keep both conditions in step.
    if (isMale && !isYoung) {
      const stripeMaterial = smooth(0x9a5a60, { roughness: 0.95 });
      const mane = add(body, ball(0.3, 16, 12), stripeMaterial, 0, 0.82, -0.02, false);
      mane.scale.set(0.4, 0.36, 1.5);
      add(head, ball(0.12, 12, 10), stripeMaterial, 0, 0.2, 0.04, false).scale.set(0.7, 0.5, 1.2);
      for (const side of [1, -1]) {
        const tusk = add(
          head,
          gCone(0.03, 0.15, 8),
          materials.white,
          0.13 * side,
          -0.05,
          0.31,
          false,
        );
        // Tips the points of the tusks forward and outward; `side` mirrors the outward lean.
        tusk.rotation.set(0.35, 0, -0.35 * side);
      }
    }

    const legs = addFourLegs(body, [0.18, 0.4, 0.3], (hip) => {
      add(hip, roundedBox(0.17, 0.32, 0.17, 0.06), skin, 0, -0.14, 0);
      // The hoof ends 0.35 + 0.05 = 0.4 m below the hip, which puts its sole on the ground if the
      // hip is at 0.4 m.
      add(hip, gCyl(0.08, 0.085, 0.1, 10), materials.hoof, 0, -0.35, 0, false);
    });
    return { root, body, head, legs };
  });
