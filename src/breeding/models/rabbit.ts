import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball } from '../../engine/core/shapes';
import { addFourLegs, animalModelKey, cuteEye } from '../../engine/models/animal-parts';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';

/** Builds a rabbit. Females are white and males grey, at every age. */
export const buildRabbit = (isMale = false): AnimalRig =>
  blRig(animalModelKey('coelho', isMale), (): AnimalRig => {
    const furMaterial = smooth(isMale ? 0x9a9690 : 0xf4f1ea, { roughness: 0.95 });
    const whiteFur = smooth(0xffffff, { roughness: 0.95 });
    const pinkSkin = smooth(0xf2b8b6);
    const root = new Group();
    const body = addGroup(root);

    add(body, ball(0.24), furMaterial, 0, 0.3, 0).scale.z = 1.3;
    for (const side of [1, -1]) {
      const haunch = add(body, ball(0.15, 14, 10), furMaterial, 0.14 * side, 0.24, -0.14);
      haunch.scale.set(0.75, 1, 1.15);
    }
    add(body, ball(0.09, 12, 10), whiteFur, 0, 0.32, -0.33, false);

    const head = addGroup(body, [0, 0.46, 0.26]);
    add(head, ball(0.17), furMaterial, 0, 0.02, 0.02);
    add(head, ball(0.022, 10, 8), pinkSkin, 0, 0.015, 0.19, false).scale.set(1.3, 0.9, 0.8);
    for (const side of [1, -1]) {
      add(head, ball(0.07, 12, 10), whiteFur, 0.05 * side, -0.035, 0.135, false);
      cuteEye(head, 0.105 * side, 0.06, 0.135, 0.032, side);
      const ear = addGroup(head, [0.075 * side, 0.14, -0.03], [-0.25, 0, -0.2 * side]);
      add(ear, ball(0.16, 14, 12), furMaterial, 0, 0.14, 0).scale.set(0.3, 1.1, 0.16);
      add(ear, ball(0.12, 12, 10), pinkSkin, 0, 0.14, 0.016, false).scale.set(0.24, 1.1, 0.12);
    }

    const legs = addFourLegs(body, [0.11, 0.1, 0.17], (hip) => {
      add(hip, ball(0.065, 12, 10), furMaterial, 0, 0.01, -0.01).scale.set(0.8, 1.5, 0.9);
      add(hip, ball(0.07, 12, 8), furMaterial, 0, -0.055, 0.03).scale.set(0.85, 0.62, 1.4);
    });
    return { root, body, head, legs };
  });
