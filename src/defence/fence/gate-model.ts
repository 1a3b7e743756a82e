import { Group, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { darker, smooth } from '../../engine/models/palette';
import { GATE_WIDTH } from './piece';

/** Distance of the hinges from the gate's middle, in metres. */
const HINGE_OFFSET = 1.27;
/** Width of each of the gate's two wings, in metres. */
const WING_WIDTH = 1.22;

/** By tier: thickness and height of the pillars in metres, and their colour. */
const PILLARS = [
  [0, 0, 0],
  [0.26, 1.3, 0x7a4a26],
  [0.32, 1.55, 0x5e3a20],
  [0.62, 1.45, 0xa39d90],
  [0.74, 1.9, 0x8c8a88],
] as const;

/**
 * Builds a gate along x that opens toward +z or -z. Its two `wings` turn around their hinges. `broken` is the debris
 * that replaces the wings when the gate is broken.
 */
export const gateModel = (tier: number) =>
  blRig(`portao ${tier}`, () => {
    const group = new Group();
    for (const side of [-1, 1]) addPillar(group, tier, side);
    const wings = [-1, 1].map((side) => {
      const hinge = addGroup(group, [side * HINGE_OFFSET, 0, 0]);
      const wing = addGroup(hinge);
      // the right wing is a left wing turned by 180°
      if (side > 0) wing.rotation.y = Math.PI;
      if (tier < 3) addWoodenWing(wing, tier);
      else addIronWing(wing, tier);
      return hinge;
    });
    const debris = addGroup(group);
    addDebris(debris, tier);
    return { group, wings, broken: debris };
  });

function addPillar(group: Group, tier: number, side: number) {
  const [thickness, height, color] = PILLARS[tier] as readonly [number, number, number];
  const material = smooth(color, { roughness: 0.95 });
  const x = side * (GATE_WIDTH / 2 + thickness / 2 - 0.13);
  const part = addGroup(group, [x, 0, 0]);
  if (tier < 3) {
    const cap =
      tier === 2 ? smooth(0xc8743a, { metalness: 0.35, roughness: 0.45 }) : smooth(0xc08a52);
    add(part, gBox(thickness, height, thickness), material, 0, height / 2);
    add(part, gBox(thickness + 0.07, 0.07, thickness + 0.07), cap, 0, height + 0.03);
    add(part, gCone(thickness * 0.62, 0.14, 4), cap, 0, height + 0.13, 0, false).rotation.y =
      Math.PI / 4;
    for (const y of [0.28, height - 0.3]) {
      if (tier === 2)
        add(part, gBox(thickness + 0.04, 0.09, thickness + 0.04), cap, 0, y, 0, false);
    }
    return;
  }
  const lightStone = smooth(darker(color, 1.18), { roughness: 0.9 });
  const rowCount = tier === 3 ? 4 : 5;
  const blockHeight = height / rowCount;
  for (let i = 0; i < rowCount; i++) {
    const blockMaterial = smooth(darker(color, [1, 0.9, 1.08][(i + (side > 0 ? 1 : 0)) % 3] ?? 1));
    const width = thickness - (i % 2 ? 0.03 : 0);
    add(part, gBox(width, blockHeight - 0.02, width), blockMaterial, 0, (i + 0.5) * blockHeight);
  }
  add(
    part,
    gBox(thickness - 0.08, height, thickness - 0.08),
    smooth(darker(color, 0.62)),
    0,
    height / 2,
    0,
    false,
  );
  add(part, gBox(thickness + 0.12, 0.12, thickness + 0.12), lightStone, 0, height + 0.05);
  add(part, gBox(thickness - 0.12, 0.12, thickness - 0.12), lightStone, 0, height + 0.16, 0, false);
}

/** Adds the parts of a wooden wing, which extends from its hinge along +x. */
function addWoodenWing(wing: Object3D, tier: number) {
  const plank = smooth(tier === 1 ? 0xa06a3c : 0x8a5a33);
  const rail = smooth(tier === 1 ? 0x8a5630 : 0x6b4426);
  const height = tier === 1 ? 1.02 : 1.24;
  for (const y of [0.24, height - 0.14])
    add(wing, gBox(WING_WIDTH, 0.13, 0.07), rail, WING_WIDTH / 2, y, 0.02);
  for (const x of [0.08, WING_WIDTH / 2, WING_WIDTH - 0.08]) {
    add(wing, gBox(0.15, height, 0.06), plank, x, height / 2 + 0.06, -0.035);
  }
  const braceWidth = WING_WIDTH - 0.16;
  const braceHeight = height - 0.38;
  const brace = add(
    wing,
    gBox(Math.hypot(braceWidth, braceHeight), 0.11, 0.05),
    rail,
    WING_WIDTH / 2,
    height / 2 + 0.05,
    0.03,
  );
  brace.rotation.z = Math.atan2(braceHeight, braceWidth);
  const metal =
    tier === 1
      ? smooth(0x4a4f55, { metalness: 0.4, roughness: 0.5 })
      : smooth(0xc8743a, { metalness: 0.35, roughness: 0.45 });
  for (const y of [0.24, height - 0.14]) {
    add(wing, gBox(tier === 1 ? 0.26 : 0.42, 0.07, 0.1), metal, 0.12, y, 0.02, false);
    if (tier === 2) add(wing, gBox(0.16, 0.16, 0.1), metal, WING_WIDTH - 0.08, y, 0, false);
  }
}

function addIronWing(wing: Object3D, tier: number) {
  const iron = smooth(tier === 3 ? 0x4a5058 : 0x3a3f47, { metalness: 0.45, roughness: 0.45 });
  const brass = smooth(0xd9a441, { metalness: 0.4, roughness: 0.4 });
  const height = tier === 3 ? 1.25 : 1.5;
  for (const y of [0.2, height - 0.12])
    add(wing, gBox(WING_WIDTH, 0.08, 0.07), iron, WING_WIDTH / 2, y, 0);
  for (let i = 0; i < 8; i++) {
    const x = 0.05 + (i / 7) * (WING_WIDTH - 0.1);
    // the bars get longer toward the middle of the gate
    const barHeight = height + (tier === 4 ? 0.18 * (i / 7) ** 2 : 0);
    add(wing, gCyl(0.026, 0.026, barHeight, 6), iron, x, barHeight / 2 + 0.08);
    if (tier === 4) add(wing, gCone(0.06, 0.2, 6), brass, x, barHeight + 0.17, 0, false);
    else add(wing, gBox(0.07, 0.07, 0.07), iron, x, barHeight + 0.1, 0, false);
  }
  add(wing, gBox(0.12, 0.24, 0.12), tier === 4 ? brass : iron, WING_WIDTH - 0.07, 0.72, 0, false);
}

/** Adds three boards or pieces of grating lying on the ground. */
function addDebris(parent: Group, tier: number) {
  const isIron = tier > 2;
  const material = isIron
    ? smooth(0x4a5058, { metalness: 0.4, roughness: 0.5 })
    : smooth(tier === 1 ? 0x8a5a33 : 0x6b4426);
  for (const [x, z, angle, length] of [
    [-0.75, 0.3, 0.5, 1.15],
    [0.1, -0.25, -0.35, 1.3],
    [0.8, 0.25, 0.9, 1],
  ] as const) {
    const part = addGroup(parent, [x, 0.05, z], [0, angle, 0]);
    if (!isIron) {
      add(part, gBox(length, 0.06, 0.15), material);
      continue;
    }
    for (const side of [-0.1, 0.1]) add(part, gBox(length, 0.05, 0.05), material, 0, 0, side);
    for (const partOffset of [-0.35, 0, 0.35])
      add(part, gBox(0.05, 0.05, 0.3), material, partOffset, 0.02, 0, false);
  }
}
