import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gCone, gCyl } from '../../engine/core/shapes';
import { animalMats, cuteEye, lookKey } from '../../engine/models/animal-parts';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';

/** A female's tail and snood: number and length of the feathers, the angle that they cover, how far the snood hangs. */
const FEMALE = { feathers: 5, long: 0.3, arc: 1.4, snood: 1.3 };
/** The same for a male. */
const MALE = { feathers: 9, long: 0.62, arc: 2.5, snood: 2.2 };

export const buildTurkey = (male = false): AnimalRig =>
  blRig(lookKey('peru', male), (): AnimalRig => {
    const materials = animalMats();
    const { feathers, long, arc, snood } = male ? MALE : FEMALE;
    const dark = smooth(0x4a3a30);
    const bronze = smooth(0x8a5a34, { roughness: 0.6 });
    const skin = smooth(0x7fa8c8);
    const red = smooth(0xd23a2e);
    const tip = smooth(0xe8dcc0);
    const root = new Group();
    const body = addGroup(root);

    add(body, ball(0.34), dark, 0, 0.52, 0).scale.z = 1.15;
    add(body, ball(0.26), bronze, 0, 0.56, 0.17);
    for (const side of [1, -1]) {
      const wing = add(body, ball(0.2, 14, 10), bronze, 0.3 * side, 0.53, -0.05);
      wing.scale.set(0.38, 0.8, 1.35);
      wing.rotation.set(-0.2, 0, 0.1 * side);
    }

    const fan = addGroup(body, [0, 0.56, -0.28], [-0.35, 0, 0]);
    for (let k = 0; k < feathers; k++) {
      const feather = addGroup(
        fan,
        [0, 0, -0.012 * (k % 2)],
        [0, 0, arc * (k / (feathers - 1) - 0.5)],
      );
      const vane = add(
        feather,
        gCyl(0.1, 0.045, long, 10),
        k % 2 ? dark : bronze,
        0,
        0.1 + long / 2,
        0,
      );
      vane.scale.z = 0.16;
      add(feather, ball(0.102, 12, 8), tip, 0, 0.1 + long, 0, false).scale.set(1, 0.55, 0.18);
    }

    const head = addGroup(body, [0, 0.98, 0.24]);
    const neck = add(head, gCyl(0.06, 0.1, 0.34, 12), skin, 0, -0.16, -0.01);
    neck.rotation.x = 0.1;
    add(head, ball(0.12, 16, 12), skin, 0, 0.03, 0.02);
    add(head, gCone(0.045, 0.13, 10), materials.orange, 0, 0.02, 0.18, false).rotation.x =
      Math.PI / 2;
    const drop = add(head, ball(0.03, 10, 8), red, 0.025, 0.055 - 0.03 * snood, 0.165, false);
    drop.scale.set(0.8, snood * 1.2, 0.8);
    add(head, ball(0.055, 12, 10), red, 0, -0.12, 0.085, false).scale.set(0.9, 1.6, 0.8);
    for (const side of [1, -1]) cuteEye(head, 0.08 * side, 0.06, 0.095, 0.026, side);

    const legs = [1, -1].map((side) => {
      const leg = addGroup(body, [0.11 * side, 0.2, 0]);
      add(leg, gCyl(0.028, 0.026, 0.34, 8), materials.orange, 0, -0.02, 0);
      add(leg, ball(0.07, 12, 8), materials.orange, 0, -0.18, 0.03, false).scale.set(
        0.95,
        0.28,
        1.4,
      );
      return leg;
    });
    return { root, body, head, legs };
  });
