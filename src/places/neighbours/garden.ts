import type { Group, Material } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { houseGlow } from '../../engine/models/glow';
import { mats, PLANT_MATERIAL_SETTINGS, sharedMaterials } from '../../engine/models/palette';
import {
  addWindowWithShutters,
  HOUSE_FRONT_Z,
  HOUSE_MIDDLE_Z,
  workerHouseMaterials,
} from '../../engine/models/worker-house-parts';
import { foliageGeometry } from '../../engine/world/wild-shapes';

const gardenMaterials = sharedMaterials({
  soil: [0x5f4228, { roughness: 1 }],
  green: [0x5aa03c, PLANT_MATERIAL_SETTINGS],
  paleGreen: [0x7fb850, PLANT_MATERIAL_SETTINGS],
  rose: [0xf06a8a, PLANT_MATERIAL_SETTINGS],
  yellow: [0xf5d04a, PLANT_MATERIAL_SETTINGS],
  white: [0xffffff, PLANT_MATERIAL_SETTINGS],
  lilac: [0xb07ae0, PLANT_MATERIAL_SETTINGS],
  coral: [0xf08a3a, PLANT_MATERIAL_SETTINGS],
  leaves: [0x86c452, { vertexColors: true, ...PLANT_MATERIAL_SETTINGS }],
  freshLeaves: [0x9ad45e, { vertexColors: true, ...PLANT_MATERIAL_SETTINGS }],
  cutWood: [0xd9b27a],
  bark: [0x7a5232],
});

/** Position of the lantern at the gate, in the homestead's coordinates. */
export const GATE_LANTERN_POSITION = { x: -1.95, z: 5.45 };

/**
 * Adds what a neighbour's house has and a worker's house hasn't: windows that glow at night, also at the sides, and a
 * chimney on level 1. From level 2 on, workers' houses have a chimney, too.
 */
export function addHouseDetails(house: Group, level: number, halfWidth: number): void {
  const houseMaterials = workerHouseMaterials(level);
  const windowY = 0.6 * (2 + 0.25 * (level - 1));
  const windowX = Math.max(halfWidth - 0.78, 0.97);
  const addPane = (parent: Group, x: number, z: number) =>
    add(parent, gBox(0.5, 0.4, 0.115), houseGlow, x, windowY, z, false);
  for (const side of [-1, 1]) {
    addPane(house, side * windowX, HOUSE_FRONT_Z + 0.02);
    const wall = addGroup(
      house,
      [side * halfWidth, 0, HOUSE_MIDDLE_Z],
      [0, (side * Math.PI) / 2, 0],
    );
    addWindowWithShutters(wall, houseMaterials, 0, windowY, 0.03, true);
    addPane(wall, 0, 0.03);
  }
  if (level > 1) return;
  add(house, gBox(0.5, 1.25, 0.5), houseMaterials.stone, -0.75, 3, HOUSE_MIDDLE_Z - 0.75);
  add(house, gBox(0.62, 0.12, 0.62), houseMaterials.darkStone, -0.75, 3.66, HOUSE_MIDDLE_Z - 0.75);
}

/** Adds a flower bed on one side of the path, from `startX` to `endX` metres away from the path's middle. */
function addFlowerBed(
  yard: Group,
  side: number,
  startX: number,
  endX: number,
  z: number,
  random: () => number,
) {
  const { soil, green, paleGreen, rose, yellow, white, lilac, coral } = gardenMaterials();
  const petals = [rose, yellow, white, lilac, coral];
  const firstColourIndex = Math.floor(5 * random());
  add(
    yard,
    gBox(endX - startX, 0.1, 0.55),
    soil,
    (side * (startX + endX)) / 2,
    0.05,
    z,
    false,
  ).receiveShadow = true;
  const count = Math.round((endX - startX) / 0.21);
  for (let i = 0; i < count; i++) {
    const x = side * (startX + ((i + 0.5) * (endX - startX)) / count);
    const flowerZ = z + (i % 2 ? 0.13 : -0.12);
    const height = 0.26 + 0.24 * random();
    // one shared geometry, scaled: a geometry for each height would fill the cache
    add(yard, gCone(0.19, 1, 5), i % 2 ? green : paleGreen, x, height / 2, flowerZ, false).scale.y =
      height + 0.12;
    // groups of three in one colour, as if planted
    const petalMaterial = petals[(firstColourIndex + Math.floor(i / 3)) % petals.length] ?? rose;
    for (const [dx, dy, dz] of [
      [-0.07, 0.09, 0.06],
      [0.08, 0.05, 0.1],
    ] as const)
      add(yard, gCone(0.1, 0.07, 5), petalMaterial, x + dx, height + dy, flowerZ + dz, false);
  }
}

/** Adds a round bush with blossoms. */
function addBush(yard: Group, x: number, z: number, size: number, petalMaterial: Material) {
  for (const [dx, dz, sizeFactor] of [
    [0, 0, 1],
    [0.62, 0.28, 0.66],
  ] as const) {
    const radius = size * sizeFactor;
    const centre = [x + dx * size, z + dz * size] as const;
    const crown = add(
      yard,
      foliageGeometry(),
      sizeFactor < 1 ? gardenMaterials().freshLeaves : gardenMaterials().leaves,
      centre[0],
      0.42 * radius,
      centre[1],
    );
    crown.scale.set(radius, 0.85 * radius, radius);
    crown.rotation.y = 5 * x + 9 * sizeFactor;
    for (let j = 0; j < 8; j++) {
      const angle = 2.4 * j + x;
      const heightShare = 0.3 + 0.08 * j;
      const distance = radius * Math.sqrt(1 - heightShare * heightShare) * 0.97;
      const position = [
        centre[0] + distance * Math.cos(angle),
        radius * (0.42 + 0.83 * heightShare),
        centre[1] + distance * Math.sin(angle),
      ] as const;
      add(yard, gCone(0.1, 0.1, 5), petalMaterial, ...position, false);
    }
  }
}

/**
 * Adds beds, bushes, bench, lantern and firewood to a yard; `halfWidth` is that of the house. The same `seed` gives the
 * same garden.
 */
export function addGarden(yard: Group, halfWidth: number, seed: number): void {
  const random = mulberry32(Math.abs(seed));
  const { darkWood, plank, iron } = mats();
  const { cutWood, bark, rose, white, lilac, yellow } = gardenMaterials();
  const petalMaterial = [rose, lilac, white][Math.abs(seed) % 3] ?? rose;
  for (const side of [-1, 1]) {
    addFlowerBed(yard, side, 1.15, halfWidth + 0.1, -1.62, random);
    addFlowerBed(yard, side, 1.9, 5.6, 4.55, random);
    addBush(yard, 6.3 * side, 5.6, 0.66, petalMaterial);
    addBush(yard, 6.7 * side, -0.6, 0.55, white);
    addBush(yard, 6.4 * side, -6.8, 0.85, yellow);
  }
  addBush(yard, -2.4, -6.9, 0.75, petalMaterial);
  addBush(yard, 1.6, -6.9, 0.8, white);

  // a bench outside the gate
  const bench = addGroup(yard, [-3.7, 0, 5.75]);
  for (const z of [-0.11, 0.11]) add(bench, gBox(1.5, 0.06, 0.18), plank, 0, 0.44, z);
  add(bench, gBox(1.5, 0.16, 0.05), plank, 0, 0.78, -0.24);
  for (const side of [-1, 1]) {
    add(bench, gBox(0.09, 0.44, 0.36), darkWood, 0.6 * side, 0.22, 0);
    add(bench, gBox(0.07, 0.5, 0.06), darkWood, 0.6 * side, 0.64, -0.25, false);
  }

  const lantern = addGroup(yard, [GATE_LANTERN_POSITION.x, 0, GATE_LANTERN_POSITION.z]);
  add(lantern, gBox(0.12, 2, 0.12), darkWood, 0, 1);
  add(lantern, gBox(0.5, 0.08, 0.08), darkWood, 0.2, 1.92);
  add(lantern, gBox(0.26, 0.05, 0.26), iron, 0.38, 1.78, 0, false);
  add(lantern, gBox(0.2, 0.26, 0.2), houseGlow, 0.38, 1.62, 0, false);
  add(lantern, gBox(0.25, 0.05, 0.25), iron, 0.38, 1.47, 0, false);

  // firewood beside the house
  const woodpile = addGroup(yard, [halfWidth + 1.5, 0, -5.3]);
  for (let row = 0; row < 3; row++) {
    for (let i = 0; i < 5 - row; i++) {
      const x = 0.24 * (i - (4 - row) / 2);
      const y = 0.13 + 0.21 * row;
      add(woodpile, gCyl(0.12, 0.12, 0.8, 6), bark, x, y, 0, row < 1).rotation.x = Math.PI / 2;
      add(woodpile, gCyl(0.09, 0.09, 0.82, 6), cutWood, x, y, 0, false).rotation.x = Math.PI / 2;
    }
  }
}

/** Adds a washing line between two posts. */
export function addWashingLine(
  yard: Group,
  x: number,
  z: number,
  yaw: number,
  cloths: readonly (readonly [colour: number, width: number, height: number])[],
): void {
  const washingLine = addGroup(yard, [x, 0, z], [0, yaw, 0]);
  const { darkWood, white } = mats();
  const lineLength = cloths.reduce((sum, [, width]) => sum + width + 0.12, 0.3);
  for (const side of [-1, 1])
    add(washingLine, gCyl(0.05, 0.06, 1.85, 7), darkWood, (side * lineLength) / 2, 0.92);
  add(washingLine, gBox(lineLength, 0.02, 0.02), white, 0, 1.74, 0, false);
  let clothX = -lineLength / 2 + 0.21;
  cloths.forEach(([colour, width, height], i) => {
    const cloth = add(
      washingLine,
      gBox(width, height, 0.03),
      stdMat(colour),
      clothX + width / 2,
      1.74 - height / 2,
      0.03,
    );
    cloth.rotation.x = 0.08 * ((i % 3) - 1);
    clothX += width + 0.12;
  });
}
