/*
 * Builds a sheep facing positive z as a hierarchy: the root holds the body, and the body holds the
 * head and the legs. These parts are returned separately so that they can be posed, and whatever
 * moves the body carries the rest along. Paired parts are made once for each `side`, with
 * positions and turns mirrored by its sign.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gBox, torusGeometry } from '../core/shapes';
import { addFourLegs, animalMats, animalModelKey, cuteEye, roundedBox } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/** Balls of wool on the right half of the fleece: position (x, y, z) and radius. The left half mirrors them. */
const WOOL_BALLS = [
  [0.3, 0.98, 0.36, 0.17],
  [0.35, 0.8, 0.08, 0.19],
  [0.31, 0.97, -0.22, 0.18],
  [0.33, 0.72, 0.38, 0.15],
  [0.33, 0.72, -0.38, 0.16],
  [0.13, 1.07, 0.14, 0.19],
  [0.14, 1.05, -0.42, 0.17],
  [0.14, 1.04, 0.44, 0.15],
] as const;

/** Returns a sheep; a ram has curled horns. */
export const buildSheep = (isMale = false, isYoung = false): AnimalRig =>
  blRig(animalModelKey('ovelha', isMale && !isYoung, isYoung), (): AnimalRig => {
    const materials = animalMats();
    const wool = smooth(0xf6f2e8, { roughness: 0.95 });
    const faceMaterial = smooth(0x3a3330);
    const snoutMaterial = smooth(0x54473d);
    const hornMaterial = smooth(0xcdb48a);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.72, 0.6, 1.06, 0.24), wool, 0, 0.8, 0);
    for (const side of [1, -1]) {
      for (const [x, y, z, radius] of WOOL_BALLS)
        add(body, ball(radius, 10, 8), wool, x * side, y, z, false);
    }
    add(body, ball(0.13, 10, 8), wool, 0, 0.88, -0.6);

    const head = addGroup(body, [0, 0.96, 0.56]);
    add(head, roundedBox(0.32, 0.34, 0.4, 0.13), faceMaterial, 0, 0, 0.13);
    // Flattened to 60% of its height, this ball becomes a cap of wool.
    add(head, ball(0.19, 12, 10), wool, 0, 0.17, 0.06).scale.set(1.05, 0.6, 1);
    for (const x of [-0.1, 0.1]) add(head, ball(0.1, 10, 8), wool, x, 0.19, 0.16, false);
    add(head, roundedBox(0.24, 0.18, 0.16, 0.07), snoutMaterial, 0, -0.08, 0.32);
    for (const side of [1, -1]) {
      add(head, ball(0.02, 8, 6), materials.black, 0.05 * side, -0.06, 0.405, false);
      // on a dark face the eyes need a light rim
      add(head, ball(0.055, 10, 8), materials.cream, 0.1 * side, 0.045, 0.29, false).scale.z = 0.6;
      cuteEye(head, 0.1 * side, 0.045, 0.305, 0.036, side);
      const ear = add(head, ball(0.1, 10, 8), faceMaterial, 0.24 * side, 0.06, 0.06);
      ear.scale.set(1.2, 0.5, 0.6);
      ear.rotation.z = -0.35 * side;
      // Horns come last in the loop, so skipping the rest leaves out only them. The model's key
      // uses the same condition: a young male looks like a young female and shares its key.
      if (!isMale || isYoung) continue;
      const curl = add(
        head,
        torusGeometry(0.13, 0.05, 18, 1.55 * Math.PI),
        hornMaterial,
        0.24 * side,
        0.1,
        0.08,
      );
      // Turns the open ring, which faces forwards when created, about 70 degrees to the side, so
      // that each curl lies beside the head.
      curl.rotation.set(0, (Math.PI / 2 - 0.35) * -side, 0);
    }

    const legs = addFourLegs(body, [0.2, 0.54, 0.32], (hip) => {
      // The leg hangs from the hip's origin. The hoof ends 0.54 below it, equal to the height
      // passed above, so a change to one needs the other to keep the feet on the ground.
      add(hip, roundedBox(0.15, 0.44, 0.15, 0.05), faceMaterial, 0, -0.2, 0);
      add(hip, gBox(0.16, 0.1, 0.17), materials.hoof, 0, -0.49, 0.005, false);
    });
    return { root, body, head, legs };
  });
