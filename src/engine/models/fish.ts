import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gBox, gCone, gCyl } from '../core/shapes';
import { mergeModel } from './merge';
import { mats, smooth } from './palette';

/** The colours and marks of a kind of fish. */
export interface FishLook {
  color: number;
  finColor: number;
  /** dark bands around the body, or dark spots on it */
  marks?: 'bands' | 'spots';
}

/** Builds a fish that faces +x. It is about 1.3 m long; the caller scales it. */
export function buildFish({ color, finColor, marks }: FishLook): Group {
  const fish = new Group();
  const skin = smooth(color, { roughness: 0.45 });
  const finMaterial = smooth(finColor);
  const { white, dark } = { white: mats().white, dark: smooth(0x2a2420) };
  add(fish, ball(0.5, 18, 12), skin).scale.set(1.25, 0.62, 0.38);
  add(fish, ball(0.42, 14, 8), smooth(0xf4ecd8), 0.06, -0.09).scale.set(1.2, 0.52, 0.36);
  const tail = addGroup(fish, [-0.68, 0, 0]);
  for (const side of [1, -1]) {
    const lobe = add(tail, gCone(0.17, 0.46, 8), finMaterial, -0.12, 0.15 * side);
    lobe.rotation.z = -1.57 + side * 0.75;
    lobe.scale.z = 0.22;
  }
  const dorsalFin = add(fish, gCone(0.24, 0.34, 8), finMaterial, -0.04, 0.36);
  dorsalFin.rotation.z = 0.5;
  dorsalFin.scale.z = 0.16;
  for (const side of [1, -1]) {
    const fin = add(fish, gCone(0.11, 0.28, 7), finMaterial, 0.16, -0.14, 0.2 * side);
    fin.rotation.set(side * 0.9, 0, 2.2);
    fin.scale.z = 0.3;
    add(fish, ball(0.085, 10, 8), white, 0.42, 0.08, 0.145 * side, false);
    add(fish, ball(0.048, 8, 6), dark, 0.47, 0.085, 0.195 * side, false);
  }
  if (marks === 'bands') {
    for (const x of [-0.28, -0.02, 0.22]) {
      const band = add(fish, ball(0.5, 14, 10), dark, x, 0.03, 0, false);
      band.scale.set(0.09, 0.6 - Math.abs(x) * 0.35, 0.385 - Math.abs(x) * 0.12);
    }
  }
  if (marks === 'spots') {
    for (const [x, y] of [
      [-0.26, 0.09],
      [-0.02, 0.13],
      [0.2, 0.04],
    ] as const) {
      for (const side of [1, -1]) add(fish, ball(0.07, 8, 6), dark, x, y, 0.165 * side, false);
    }
  }
  return mergeModel(fish);
}

/** Builds the float of a fishing line: red above, white below, with a thin tip. */
export function buildFishingFloat(): Group {
  const floatModel = new Group();
  add(floatModel, ball(0.09, 12, 8), smooth(0xd2493f), 0, 0.03, 0, false).scale.y = 0.9;
  add(floatModel, ball(0.088, 12, 8), mats().white, 0, -0.01, 0, false).scale.y = 0.8;
  add(floatModel, gCyl(0.012, 0.012, 0.16, 6), smooth(0xd2493f), 0, 0.16, 0, false);
  return mergeModel(floatModel);
}

/** Builds the fishing rod for its icon: thicker than the one in the hand, with reel, line and float. */
export function buildFishingRodIcon(): Group {
  const group = new Group();
  const { wood, iron, white } = mats();
  const rod = addGroup(group, undefined, [0, 0, -0.7]);
  add(rod, gCyl(0.035, 0.07, 2.2, 10), wood, 0, 0.3);
  add(rod, gCyl(0.11, 0.11, 0.55, 12), smooth(0x7a4a26), 0, -0.75);
  add(rod, gCyl(0.2, 0.2, 0.16, 16), iron, 0.16, -0.34).rotation.x = 1.57;
  add(rod, gBox(0.24, 0.05, 0.05), smooth(0x3c2a1c), 0.3, -0.34, 0.12);
  const tipX = 1.4 * Math.sin(0.7);
  const tipY = 1.4 * Math.cos(0.7);
  add(group, gCyl(0.018, 0.018, 1.2, 6), white, tipX, tipY - 0.6);
  const floatModel = buildFishingFloat();
  floatModel.scale.setScalar(2.4);
  floatModel.position.set(tipX, tipY - 1.32, 0);
  group.add(floatModel);
  return group;
}
