import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gCone, gCyl } from '../../engine/core/shapes';
import { animalMats, animalModelKey, cuteEye } from '../../engine/models/animal-parts';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';

/** Shape of a female's tail feathers and of her snood. The snood is the skin that hangs over the beak. */
const FEMALE_TAIL_AND_SNOOD = {
  featherCount: 5,
  featherLength: 0.3,
  fanAngle: 1.4,
  snoodStretch: 1.3,
};
/** The same for a male, who has a large fan of feathers. */
const MALE_TAIL_AND_SNOOD = {
  featherCount: 9,
  featherLength: 0.62,
  fanAngle: 2.5,
  snoodStretch: 2.2,
};

export const buildTurkey = (isMale = false): AnimalRig =>
  blRig(animalModelKey('peru', isMale), (): AnimalRig => {
    const materials = animalMats();
    const { featherCount, featherLength, fanAngle, snoodStretch } = isMale
      ? MALE_TAIL_AND_SNOOD
      : FEMALE_TAIL_AND_SNOOD;
    const darkFeathers = smooth(0x4a3a30);
    const bronzeFeathers = smooth(0x8a5a34, { roughness: 0.6 });
    const blueSkin = smooth(0x7fa8c8);
    const redSkin = smooth(0xd23a2e);
    const featherTips = smooth(0xe8dcc0);
    const root = new Group();
    const body = addGroup(root);

    add(body, ball(0.34), darkFeathers, 0, 0.52, 0).scale.z = 1.15;
    add(body, ball(0.26), bronzeFeathers, 0, 0.56, 0.17);
    for (const side of [1, -1]) {
      const wing = add(body, ball(0.2, 14, 10), bronzeFeathers, 0.3 * side, 0.53, -0.05);
      wing.scale.set(0.38, 0.8, 1.35);
      wing.rotation.set(-0.2, 0, 0.1 * side);
    }

    const tailFan = addGroup(body, [0, 0.56, -0.28], [-0.35, 0, 0]);
    for (let i = 0; i < featherCount; i++) {
      const feather = addGroup(
        tailFan,
        [0, 0, -0.012 * (i % 2)],
        [0, 0, fanAngle * (i / (featherCount - 1) - 0.5)],
      );
      const vane = add(
        feather,
        gCyl(0.1, 0.045, featherLength, 10),
        i % 2 ? darkFeathers : bronzeFeathers,
        0,
        0.1 + featherLength / 2,
        0,
      );
      vane.scale.z = 0.16;
      add(feather, ball(0.102, 12, 8), featherTips, 0, 0.1 + featherLength, 0, false).scale.set(
        1,
        0.55,
        0.18,
      );
    }

    const head = addGroup(body, [0, 0.98, 0.24]);
    const neck = add(head, gCyl(0.06, 0.1, 0.34, 12), blueSkin, 0, -0.16, -0.01);
    neck.rotation.x = 0.1;
    add(head, ball(0.12, 16, 12), blueSkin, 0, 0.03, 0.02);
    add(head, gCone(0.045, 0.13, 10), materials.orange, 0, 0.02, 0.18, false).rotation.x =
      Math.PI / 2;
    const snoodMesh = add(
      head,
      ball(0.03, 10, 8),
      redSkin,
      0.025,
      0.055 - 0.03 * snoodStretch,
      0.165,
      false,
    );
    snoodMesh.scale.set(0.8, snoodStretch * 1.2, 0.8);
    add(head, ball(0.055, 12, 10), redSkin, 0, -0.12, 0.085, false).scale.set(0.9, 1.6, 0.8);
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
