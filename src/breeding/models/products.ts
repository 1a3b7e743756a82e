import { Group } from 'three';
import { add } from '../../engine/core/meshes';
import { ball, gCyl } from '../../engine/core/shapes';
import { sharedMaterials, smooth } from '../../engine/models/palette';

const materials = sharedMaterials(
  {
    milk: [0xfbf8f0, { roughness: 0.25 }],
    cap: [0x5aa04a],
    label: [0x8fc36a],
    egg: [0xeadcc4],
    speckle: [0xa07850],
    fur: [0xe9e6e0, { roughness: 0.95 }],
  },
  smooth,
);

export function buildGoatMilk(): Group {
  const { milk, cap, label } = materials();
  const bottle = new Group();
  add(bottle, gCyl(0.1, 0.11, 0.24, 16), milk, 0, 0, 0, false);
  add(bottle, gCyl(0.05, 0.1, 0.08, 16), milk, 0, 0.16, 0, false);
  add(bottle, gCyl(0.05, 0.05, 0.06, 12), milk, 0, 0.22, 0, false);
  add(bottle, gCyl(0.06, 0.06, 0.05, 12), cap, 0, 0.265, 0, false);
  add(bottle, gCyl(0.109, 0.111, 0.1, 16), label, 0, -0.01, 0, false);
  return bottle;
}

/** Positions of the speckles on a turkey egg: angle around it in radians, and height above its middle in metres. */
const SPECKLES = [
  [0.3, 0.05],
  [1.2, -0.08],
  [2.2, 0.1],
  [3.3, -0.03],
  [4.3, 0.08],
  [5.4, -0.06],
] as const;

export function buildTurkeyEgg(): Group {
  const { egg, speckle } = materials();
  const eggModel = new Group();
  const radius = 0.18;
  add(eggModel, ball(radius, 18, 14), egg, 0, 0, 0, false).scale.y = 1.3;
  for (const [angle, y] of SPECKLES) {
    const distance = Math.sqrt(radius ** 2 - (y / 1.3) ** 2) - 0.008;
    add(
      eggModel,
      ball(0.024, 8, 6),
      speckle,
      Math.sin(angle) * distance,
      y,
      Math.cos(angle) * distance,
      false,
    );
  }
  return eggModel;
}

export function buildFurTuft(): Group {
  const { fur } = materials();
  const tuft = new Group();
  for (const [x, y, z, radius] of [
    [0, 0.04, 0, 0.12],
    [0.12, -0.02, 0.03, 0.09],
    [-0.12, -0.02, 0, 0.09],
    [0.03, -0.04, 0.11, 0.08],
    [-0.02, -0.03, -0.11, 0.08],
  ] as const) {
    add(tuft, ball(radius, 12, 9), fur, x, y, z, false);
  }
  return tuft;
}
