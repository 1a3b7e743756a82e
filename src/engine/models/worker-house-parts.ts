import type { Material, Object3D } from 'three';
import { add, stdMat } from '../core/meshes';
import { once } from '../core/once';
import { gBox, gIco } from '../core/shapes';
import { darker, mats, sharedMaterials } from './palette';
import { roofTileMaterials } from './roofs';

/** Depth of the workers' house in metres, and the z of its middle and of its front wall. */
export const HOUSE_DEPTH = 2.8;
export const HOUSE_MIDDLE_Z = -0.3;
export const HOUSE_FRONT_Z = HOUSE_MIDDLE_Z + HOUSE_DEPTH / 2;

/** Roof colours, by level. */
const ROOF_COLOURS = [0xb8583a, 0x5c9a3a, 0x3f6fa8, 0x37508a, 0x2f7f6f, 0x9a2f3a];

/** Materials that are the same at every level. */
const commonHouseMaterials = sharedMaterials({
  // glows a little, because plain plaster would look like mud under the eaves
  plaster: [0xeedcb4, { emissive: 0xeedcb4, emissiveIntensity: 0.2 }],
  stone: [0x9c968a, { roughness: 0.95 }],
  darkStone: [0x857f74, { roughness: 0.95 }],
  bark: [0x7a5232],
  cutWood: [0xd9b27a],
  iron: [0x3a3633],
  flowerBox: [0x9a5a2e],
  glass: [0xbfe3f2, { emissive: 0x3a5060, emissiveIntensity: 0.25 }],
  lantern: [0x2b2724],
  light: [0xffe2a0, { emissive: 0xffb24a, emissiveIntensity: 0.9 }],
});

/** The materials of the workers' house at a level. */
export function workerHouseMaterials(level: number) {
  const colour = ROOF_COLOURS[level - 1] ?? (ROOF_COLOURS[0] as number);
  return {
    ...commonHouseMaterials(),
    beam: mats().darkWood,
    /** shutters and the porch awning */
    paintedWood: stdMat(darker(colour, 0.9)),
    roof: stdMat(colour),
    tiles: roofTileMaterials(colour),
    ridge: stdMat(darker(colour, 0.72)),
  };
}
export type WorkerHouseMaterials = ReturnType<typeof workerHouseMaterials>;

const blossomMaterials = once(() => [0xf06a8a, 0xf5d04a, 0xffffff, 0xf08a3a].map((c) => stdMat(c)));

/** Adds a window that faces +z, centred at (x, y, z), with shutters and, if wanted, a box of flowers. */
export function addWindowWithShutters(
  group: Object3D,
  materials: WorkerHouseMaterials,
  x: number,
  y: number,
  z: number,
  hasFlowers: boolean,
): void {
  add(group, gBox(0.66, 0.56, 0.08), materials.beam, x, y, z);
  add(group, gBox(0.52, 0.42, 0.1), materials.glass, x, y, z, false);
  add(group, gBox(0.04, 0.42, 0.12), materials.beam, x, y, z, false);
  add(group, gBox(0.52, 0.04, 0.12), materials.beam, x, y, z, false);
  for (const side of [-1, 1]) {
    add(group, gBox(0.2, 0.54, 0.06), materials.paintedWood, x + side * 0.43, y, z + 0.02);
    for (const slat of [-0.15, 0, 0.15]) {
      add(
        group,
        gBox(0.14, 0.035, 0.08),
        materials.paintedWood,
        x + side * 0.43,
        y + slat,
        z + 0.02,
        false,
      );
    }
  }
  if (!hasFlowers) return;
  add(group, gBox(0.7, 0.14, 0.22), materials.flowerBox, x, y - 0.4, z + 0.12);
  for (let i = 0; i < 5; i++) {
    const flowerX = x + (i - 2) * 0.13;
    const lift = i % 2 ? 0.04 : 0;
    const petal = blossomMaterials()[i % 4] as Material;
    add(group, gIco(0.085), mats().leaf, flowerX, y - 0.32 + lift / 2, z + 0.12, false);
    add(group, gIco(0.055, 1), petal, flowerX, y - 0.24 + lift, z + 0.16, false);
  }
}

/** Adds a small lantern to a wall that faces +z. It glows day and night. */
export function addWallLantern(
  group: Object3D,
  materials: WorkerHouseMaterials,
  x: number,
  y: number,
  z: number,
): void {
  add(group, gBox(0.05, 0.05, 0.14), materials.lantern, x, y + 0.17, z + 0.07, false);
  add(group, gBox(0.16, 0.04, 0.16), materials.lantern, x, y + 0.11, z + 0.12, false);
  add(group, gBox(0.11, 0.18, 0.11), materials.light, x, y, z + 0.12, false);
  add(group, gBox(0.14, 0.03, 0.14), materials.lantern, x, y - 0.105, z + 0.12, false);
}
