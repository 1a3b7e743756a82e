import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { sharedMaterials } from '../../engine/models/palette';

/** Side length of the platform in metres, the same for every level. */
export const BESTA_W = 1.5;

/**
 * The crossbow turret's levels, from 1 on: range in metres, seconds between two shots (`cooldown`), arrows per shot
 * (`bolts`), maximum number of arrows in the turret (`cap`), and height of its post in metres.
 */
export const BESTA = [
  null,
  {
    name: 'Besta de madeira',
    range: 8,
    damage: 8,
    cooldown: 2.2,
    bolts: 1,
    cap: 12,
    post: 0.7,
    scale: 0.62,
  },
  {
    name: 'Besta reforçada',
    range: 10.5,
    damage: 12,
    cooldown: 1.9,
    bolts: 1,
    cap: 18,
    post: 0.85,
    scale: 0.72,
  },
  {
    name: 'Besta de ferro',
    range: 13,
    damage: 18,
    cooldown: 1.6,
    bolts: 1,
    cap: 26,
    post: 1,
    scale: 0.82,
  },
  {
    name: 'Balista',
    range: 16,
    damage: 24,
    cooldown: 1.4,
    bolts: 2,
    cap: 36,
    post: 1.15,
    scale: 0.9,
  },
] as const;
export type TurretLevel = NonNullable<(typeof BESTA)[number]>;

/** Returns the values of one of the turret's levels. */
export const turretLevel = (lvl: number): TurretLevel =>
  BESTA[Math.min(4, Math.max(1, lvl))] ?? BESTA[1];

const turretMaterials = sharedMaterials({
  plank: [0xa9773f],
  darkPlank: [0x8f6334],
  wood: [0x7a4f2b],
  iron: [0x5d666d, { metalness: 0.6, roughness: 0.4 }],
  steel: [0xc7ced4, { metalness: 0.6, roughness: 0.3 }],
  string: [0xf1e6cc],
  feather: [0xd2493f],
  red: [0xe0392b, { emissive: 0x8a1208, emissiveIntensity: 0.8 }],
  white: [0xffffff, { emissive: 0xffffff, emissiveIntensity: 0.5 }],
});

/** Adds an arrow along +z, with its middle at the given point. */
export function addArrow(parent: Group, x: number, y: number, z: number): Group {
  const { wood, steel, feather } = turretMaterials();
  const arrow = addGroup(parent, [x, y, z]);
  add(arrow, gCyl(0.018, 0.018, 0.7, 6), wood, 0, 0, 0, false).rotation.x = Math.PI / 2;
  add(arrow, gCone(0.045, 0.14, 6), steel, 0, 0, 0.41, false).rotation.x = Math.PI / 2;
  for (const angle of [0, Math.PI / 2]) {
    add(arrow, gBox(0.1, 0.012, 0.16), feather, 0, 0, -0.29, false).rotation.z = angle;
  }
  return arrow;
}

/** Adds one crossbow, pointing along +z. */
function addCrossbow(turningPart: Group, x: number, lvl: number) {
  const { wood, iron, steel, string: cordMaterial, darkPlank } = turretMaterials();
  const isIron = lvl >= 3;
  const bow = addGroup(turningPart, [x, 0, 0]);
  add(bow, gBox(0.16, 0.16, 1.3), isIron ? iron : darkPlank, 0, 0, 0);
  add(bow, gBox(0.07, 0.05, 1.2), wood, 0, 0.1, 0.02, false);
  for (const side of [-1, 1]) {
    const innerLimb = add(
      bow,
      gBox(0.5, 0.09, 0.09),
      isIron ? steel : wood,
      0.24 * side,
      0.04,
      0.52,
    );
    innerLimb.rotation.y = 0.28 * side;
    const outerLimb = add(
      bow,
      gBox(0.42, 0.07, 0.07),
      isIron ? steel : wood,
      0.64 * side,
      0.04,
      0.33,
    );
    outerLimb.rotation.y = 0.72 * side;
    const bowstring = add(bow, gBox(0.92, 0.018, 0.018), cordMaterial, 0.4 * side, 0.1, 0, false);
    bowstring.rotation.y = -0.24 * side;
  }
  if (lvl >= 2) add(bow, gBox(0.21, 0.21, 0.12), steel, 0, 0, 0.44, false);
  add(bow, gBox(0.1, 0.26, 0.1), wood, 0, -0.16, -0.42, false).rotation.x = 0.4;
  addArrow(bow, 0, 0.15, 0.3);
}

/** Builds the turret's model for a level. Its part `noArrowsSign` is a warning sign, shown when no arrows are left. */
export function bestaModel(lvl: number) {
  const { plank, darkPlank, wood, iron, red, white, feather } = turretMaterials();
  const { post: postHeight, scale } = turretLevel(lvl);
  const group = new Group();
  for (let i = 0; i < 5; i++) {
    const material = i % 2 ? plank : darkPlank;
    add(
      group,
      gBox(BESTA_W, 0.08, BESTA_W / 5 - 0.02),
      material,
      0,
      0.14,
      -0.6 + 0.3 * i,
    ).receiveShadow = true;
  }
  for (const x of [-0.64, 0.64]) {
    add(group, gBox(0.12, 0.1, BESTA_W), wood, x, 0.05, 0);
    for (const z of [-0.64, 0.64]) add(group, gBox(0.14, 0.3, 0.14), wood, x, 0.1, z);
  }
  const isIron = lvl >= 3;
  const postRadius = 0.11 + 0.015 * lvl;
  add(
    group,
    gCyl(postRadius, postRadius * 1.25, postHeight, 9),
    isIron ? iron : wood,
    0,
    0.18 + postHeight / 2,
    0,
  );
  if (lvl >= 2)
    add(
      group,
      gCyl(postRadius * 1.35, postRadius * 1.35, 0.12, 9),
      iron,
      0,
      0.18 + 0.7 * postHeight,
      0,
    );
  for (const angle of [0, Math.PI / 2]) {
    const brace = add(group, gBox(0.72, 0.09, 0.09), wood, 0, 0.26, 0, false);
    brace.rotation.y = angle + Math.PI / 4;
  }
  // crate of arrows
  const crate = addGroup(group, [0.5, 0.18, 0.5], [0, 0.3, 0]);
  add(crate, gBox(0.3, 0.3, 0.3), wood, 0, 0.15, 0);
  for (let i = 0; i < (isIron ? 4 : 2); i++) {
    const arrow = addArrow(crate, -0.08 + 0.055 * i, 0.42, 0.03 * (i % 2));
    arrow.rotation.x = Math.PI / 2 + 0.1 * i;
  }
  if (lvl === 4) {
    add(group, gCyl(0.025, 0.025, 1.5, 6), iron, -0.62, 0.9, -0.62, false);
    add(group, gBox(0.42, 0.22, 0.02), feather, -0.4, 1.5, -0.62, false);
  }

  const head = addGroup(group, [0, 0.18 + postHeight, 0], undefined, scale);
  add(head, gCyl(0.24, 0.24, 0.07, 14), iron, 0, 0, 0, false);
  const crossbowBase = addGroup(head, [0, 0.16, 0]);
  if (lvl === 4) for (const x of [-0.24, 0.24]) addCrossbow(crossbowBase, x, lvl);
  else addCrossbow(crossbowBase, 0, lvl);

  // the sign has the "!" on its front only, because it always faces the camera
  const noArrowsSign = addGroup(group, [0, 0.18 + postHeight + 0.75 * scale + 0.45, 0]);
  add(noArrowsSign, gCyl(0.27, 0.27, 0.06, 24), red, 0, 0.08, 0, false).rotation.x = Math.PI / 2;
  const tip = add(noArrowsSign, gCone(0.235, 0.32, 24), red, 0, -0.21, 0, false);
  tip.rotation.x = Math.PI;
  tip.scale.z = 0.12;
  add(noArrowsSign, gCyl(0.06, 0.035, 0.24, 12), white, 0, 0.14, 0.04, false).scale.z = 0.5;
  add(noArrowsSign, gCyl(0.05, 0.05, 0.06, 12), white, 0, -0.07, 0.04, false).rotation.x =
    Math.PI / 2;
  noArrowsSign.visible = false;
  return mergeModel({ group, head, noArrowsSign });
}

export const arrowIcon = () => {
  const group = new Group();
  for (const angle of [-0.5, 0, 0.5]) {
    const arrow = addArrow(group, 0, 0, 0);
    arrow.rotation.set(-Math.PI / 2, 0, angle, 'ZYX');
    arrow.scale.setScalar(1.7);
  }
  return group;
};
