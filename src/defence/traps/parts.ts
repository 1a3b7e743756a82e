import type { Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gCone, gCyl } from '../../engine/core/shapes';
import { sharedMaterials } from '../../engine/models/palette';

export const trapMaterials = sharedMaterials({
  wood: [0x8a5f38],
  tip: [0xe8cf9f],
  bark: [0x5f3f25],
  earth: [0x6d4b30, { roughness: 1 }],
  clod: [0x815b3c, { roughness: 1 }],
  hole: [0x120c08, { roughness: 1 }],
  stone: [0x9a958b],
  rope: [0xc4b27a, { roughness: 1 }],
  leaf: [0x5f9a3a],
  salt: [0xffffff, { emissive: 0x9fb6d8, emissiveIntensity: 0.35, roughness: 0.6 }],
  grey: [0xd9e2ea, { roughness: 0.9 }],
  iron: [0xb9c0c6, { metalness: 0.55, roughness: 0.35 }],
  plank: [0xa97a48],
});

/** Adds a sharpened, leaning stick. A snapped one lacks its upper half. */
export function addStake(
  parent: Object3D,
  x: number,
  y: number,
  z: number,
  height: number,
  forwardLean: number,
  sideLean = 0,
  isSnapped = false,
) {
  const stick = addGroup(parent, [x, y, z], [forwardLean, 0, sideLean]);
  if (isSnapped) {
    add(stick, gCyl(0.06, 0.09, 0.55 * height, 7), trapMaterials().wood, 0, 0.275 * height, 0);
    add(stick, gCone(0.05, 0.12, 4), trapMaterials().tip, 0.02, 0.55 * height + 0.04, 0, false);
    return;
  }
  add(stick, gCyl(0.075, 0.09, height, 7), trapMaterials().wood, 0, height / 2, 0);
  add(stick, gCone(0.078, 0.26, 7), trapMaterials().tip, 0, height + 0.12, 0);
}
