import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gBox, gCone } from '../../engine/core/shapes';
import {
  addFourLegs,
  animalMats,
  animalModelKey,
  cuteEye,
  roundedBox,
} from '../../engine/models/animal-parts';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';

/** Builds a goat. Males are dark, with a beard and long horns; the young have neither horns nor an udder. */
export const buildGoat = (isMale = false, isYoung = false): AnimalRig =>
  blRig(animalModelKey('cabra', isMale && !isYoung, isYoung), (): AnimalRig => {
    const materials = animalMats();
    const isGrownMale = isMale && !isYoung;
    const coat = smooth(isGrownMale ? 0x9a7550 : 0xefe6d6);
    const patch = smooth(isGrownMale ? 0x5e4430 : 0xb98a5c);
    const face = smooth(isGrownMale ? 0x7a5a3c : 0xe4d6c0);
    const muzzle = smooth(0xd9b9a0);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.58, 0.5, 0.98, 0.19), coat, 0, 0.78, 0);
    add(body, ball(0.3), patch, 0, 0.9, -0.12, false).scale.set(0.96, 0.5, 1.15);
    // the neck slopes up from the chest
    const neck = add(body, roundedBox(0.28, 0.42, 0.28, 0.1), coat, 0, 0.94, 0.44);
    neck.rotation.x = 0.45;
    const tail = add(body, gCone(0.07, 0.22, 8), patch, 0, 1.02, -0.5);
    tail.rotation.x = -0.5;
    if (!isMale && !isYoung) {
      add(body, ball(0.09, 12, 10), materials.pink, 0, 0.52, -0.2, false);
      for (const x of [0.04, -0.04]) {
        add(body, gCone(0.02, 0.07, 6), materials.pink, x, 0.43, -0.2, false).rotation.x = Math.PI;
      }
    }

    const head = addGroup(body, [0, 1, 0.52]);
    add(head, roundedBox(0.3, 0.32, 0.4, 0.12), face, 0, 0.08, 0.1);
    add(head, roundedBox(0.23, 0.18, 0.18, 0.08), muzzle, 0, 0, 0.29);
    for (const side of [1, -1]) {
      const nostril = add(
        head,
        ball(0.018, 8, 6),
        materials.black,
        0.05 * side,
        0.03,
        0.375,
        false,
      );
      nostril.scale.z = 0.5;
      cuteEye(head, 0.115 * side, 0.14, 0.265, 0.036, side);
      const ear = add(head, ball(0.1, 12, 8), patch, 0.23 * side, 0.08, 0.04);
      ear.scale.set(1.25, 0.5, 0.6);
      ear.rotation.z = -0.6 * side;
      if (isYoung) continue;
      const [hornRadius, hornLength] = isGrownMale ? [0.045, 0.34] : [0.03, 0.16];
      const horn = add(
        head,
        gCone(hornRadius, hornLength, 8),
        materials.horn,
        0.08 * side,
        0.22 + hornLength * 0.4,
        -0.02 - hornLength * 0.2,
      );
      horn.rotation.set(-0.75, 0, -0.22 * side);
    }
    if (isGrownMale) {
      const beard = add(head, gCone(0.06, 0.2, 8), smooth(0xe8dcc8), 0, -0.15, 0.27, false);
      beard.rotation.x = Math.PI;
    }

    const legs = addFourLegs(body, [0.17, 0.54, 0.32], (hip) => {
      add(hip, roundedBox(0.12, 0.46, 0.12, 0.04), coat, 0, -0.22, 0);
      add(hip, gBox(0.125, 0.1, 0.13), materials.hoof, 0, -0.49, 0.005, false);
    });
    return { root, body, head, legs };
  });
