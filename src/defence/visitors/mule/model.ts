import { Group } from 'three';
import { add, addGroup, type Vec3 } from '../../../engine/core/meshes';
import { ball, gCone, gCyl } from '../../../engine/core/shapes';
import { roundedBox } from '../../../engine/models/animal-parts';
import { createHauntMaterial } from '../../../engine/models/haunts/parts';
import { blRig } from '../../../engine/models/merge';
import { sharedMaterials } from '../../../engine/models/palette';
import type { AnimalRig } from '../../../engine/models/rigs';

/** Model of the mule, with its flickering flames. A flame's `scale.y` is its height; its base stays in place. */
export type MuleRig = AnimalRig & { flames: Group[] };

const glowingColour = (emissive: number, emissiveIntensity = 1) =>
  [0x000000, { emissive, emissiveIntensity }] as [number, object];

const fireMaterials = sharedMaterials({
  orange: glowingColour(0xff7a14),
  red: glowingColour(0xe8380c),
  yellow: glowingColour(0xffd23a),
  hoof: glowingColour(0xff9a2a, 0.9),
});

/** Heights and positions of the flames that replace the head, and of those on the mane and the tail. */
const HEAD_FLAMES: [height: number, position: Vec3, rotation: Vec3][] = [
  [0.85, [0, 0, 0], [0.12, 0, 0]],
  [0.58, [0.13, -0.02, 0.04], [0.1, 0, -0.35]],
  [0.62, [-0.13, -0.02, 0.02], [0.1, 0, 0.35]],
  [0.5, [0, -0.04, 0.14], [0.55, 0, 0]],
];
const MANE_FLAMES: [height: number, position: Vec3][] = [
  [0.5, [0, 1.34, 0.66]],
  [0.44, [0, 1.2, 0.46]],
  [0.36, [0, 1.14, 0.22]],
  [0.28, [0, 1.14, -0.02]],
];
const TAIL_FLAMES: [height: number, rotation: Vec3][] = [
  [0.6, [-2, 0, 0]],
  [0.5, [-2.3, 0, 0.3]],
  [0.36, [-1.7, 0, -0.3]],
];

/** Builds the headless mule: a dark mule with fire in place of its head. */
export const buildMula = (): MuleRig =>
  blRig('mula', (): MuleRig => {
    const { orange, red, yellow, hoof } = fireMaterials();
    const skin = createHauntMaterial(0x6a4630);
    const darkSkin = createHauntMaterial(0x33211a);
    const bellySkin = createHauntMaterial(0x8d6547);
    const root = new Group();
    const body = addGroup(root);
    const flames: Group[] = [];
    const addFlame = (
      parent: Group,
      height: number,
      position: Vec3,
      rotation?: Vec3,
      color = orange,
    ) => {
      const flame = addGroup(parent, position, rotation);
      flame.scale.set(0.42 * height, height, 0.42 * height);
      add(flame, gCone(0.5, 1, 7), color, 0, 0.5, 0, false);
      add(flame, gCone(0.32, 0.62, 6), yellow, 0, 0.3, 0.26, false);
      flames.push(flame);
    };

    add(body, roundedBox(0.56, 0.56, 1.24, 0.22), skin, 0, 0.92, -0.06);
    add(body, ball(0.33, 14, 10), skin, 0, 0.98, -0.5).scale.set(0.95, 0.98, 0.85);
    add(body, ball(0.31, 14, 10), skin, 0, 0.94, 0.42).scale.set(0.92, 1.02, 0.85);
    add(body, ball(0.27, 12, 8), bellySkin, 0, 0.74, -0.05, false).scale.set(0.85, 0.6, 1.7);
    const neck = addGroup(body, [0, 1.06, 0.5], [0.72, 0, 0]);
    add(neck, gCyl(0.15, 0.23, 0.62, 10), skin, 0, 0.24, 0);
    add(neck, gCyl(0.165, 0.15, 0.07, 10), hoof, 0, 0.56, 0, false);
    add(neck, gCyl(0.11, 0.13, 0.04, 10), yellow, 0, 0.6, 0, false);

    const head = addGroup(body, [0, 1.48, 0.92]);
    for (const [height, position, rotation] of HEAD_FLAMES)
      addFlame(head, height, position, rotation);
    for (const [height, position] of MANE_FLAMES)
      addFlame(body, height, position, [-0.5, 0, 0], red);
    const tail = addGroup(body, [0, 1.08, -0.78]);
    for (const [height, rotation] of TAIL_FLAMES) addFlame(tail, height, [0, 0, 0], rotation);

    const legs = [
      [0.17, 0.42],
      [-0.17, 0.42],
      [0.17, -0.5],
      [-0.17, -0.5],
    ].map(([x, z]) => {
      const leg = addGroup(body, [x as number, 0.72, z as number]);
      add(leg, gCyl(0.1, 0.075, 0.4, 8), skin, 0, -0.16, 0);
      add(leg, gCyl(0.065, 0.055, 0.32, 8), darkSkin, 0, -0.48, 0);
      add(leg, gCyl(0.07, 0.09, 0.1, 8), hoof, 0, -0.67, 0.01, false);
      return leg;
    });
    return { root, body, head, legs, tail, lean: 0, skinMaterial: skin, flames };
  });
