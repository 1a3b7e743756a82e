import { Group, type Material } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gBox, gCone, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { buildCow } from '../../engine/models/cow';
import { cropMesh } from '../../engine/models/crops';
import { buildFish } from '../../engine/models/fish';
import { buildChicken } from '../../engine/models/hen';
import { hiveModel } from '../../engine/models/hive';
import { mats, sharedMaterials, smooth } from '../../engine/models/palette';
import { buildScarecrow } from '../../engine/models/scarecrow';
import type { CropKey } from '../../engine/world/crop-kinds';
import { addWashingLine } from './garden';

export type Profession = 'horta' | 'leite' | 'pesca';

const workplaceMaterials = sharedMaterials({
  soil: [0x6b4a30, { roughness: 1 }],
  ridge: [0x7d583a, { roughness: 1 }],
  hay: [0xe3c163, { roughness: 1 }],
  strawBand: [0xa9853a],
  net: [0xc9b98d, { roughness: 1 }],
  red: [0xb23a2e],
  darkRed: [0x7f2a22],
  cheese: [0xf4cf6a],
  cloth: [0xf6f0e2],
  stripe: [0x4f9a36],
});

/** Adds a table whose top is 0.8 m high. */
function addTable(yard: Group, x: number, z: number, yaw: number, width: number): Group {
  const { plank, darkWood } = mats();
  const table = addGroup(yard, [x, 0, z], [0, yaw, 0]);
  add(table, gBox(width, 0.08, 0.75), plank, 0, 0.76);
  for (const side of [-1, 1])
    for (const depthSign of [-1, 1])
      add(
        table,
        gBox(0.09, 0.74, 0.09),
        darkWood,
        side * (width / 2 - 0.1),
        0.37,
        0.27 * depthSign,
        false,
      );
  return table;
}

/** Adds a tilted crate with a heap of round fruit. */
function addFruitCrate(parent: Group, x: number, fruitMaterial: Material, size: number) {
  const { wood, darkWood } = mats();
  const crateGroup = addGroup(parent, [x, 0.88, 0.02], [0.22, 0, 0]);
  add(crateGroup, gBox(0.52, 0.16, 0.56), wood);
  for (const side of [-1, 1])
    add(crateGroup, gBox(0.54, 0.2, 0.04), darkWood, 0, 0.02, 0.28 * side, false);
  for (let i = 0; i < 9; i++) {
    const position = [
      0.16 * ((i % 3) - 1),
      0.1 + 0.03 * (i % 2),
      0.17 * (Math.floor(i / 3) - 1),
    ] as const;
    add(crateGroup, gIco(size, 1), fruitMaterial, ...position, false);
  }
}

/** Adds a striped awning over a table. */
function addAwning(parent: Group, width: number) {
  const { darkWood } = mats();
  const { cloth, stripe } = workplaceMaterials();
  for (const side of [-1, 1]) {
    add(parent, gBox(0.08, 2, 0.08), darkWood, (side * width) / 2, 1, -0.32);
    add(parent, gBox(0.08, 1.72, 0.08), darkWood, (side * width) / 2, 0.86, 0.5);
  }
  const awning = addGroup(parent, [0, 1.9, 0.09], [0.3, 0, 0]);
  const stripeCount = 7;
  const stripeWidth = (width + 0.3) / stripeCount;
  for (let i = 0; i < stripeCount; i++) {
    const x = stripeWidth * (i - (stripeCount - 1) / 2);
    add(awning, gBox(stripeWidth, 0.05, 1.15), i % 2 ? cloth : stripe, x);
    add(awning, gBox(stripeWidth, 0.16, 0.04), i % 2 ? cloth : stripe, x, -0.08, 0.56, false);
  }
}

/** Sets a model's position, rotation and size in the yard, but doesn't add it there. */
const placeModel = <T extends Group>(model: T, x: number, z: number, yaw = 0, size = 1): T => {
  model.position.set(x, 0, z);
  model.rotation.y = yaw;
  model.scale.multiplyScalar(size);
  return model;
};

/** Round colliders of the things in a neighbour's yard, by their profession: growing crops, dairy or fishing. */
export const WORKPLACE_COLLIDERS: Record<
  Profession,
  readonly (readonly [x: number, z: number, radius: number])[]
> = {
  // bales, the stand, the scarecrow
  horta: [
    [3, -1.5, 0.4],
    [4, -1.4, 0.4],
    [3.4, 2.5, 0.45],
    [4.4, 2.9, 0.45],
    [-2.7, 2.2, 0.25],
  ],
  // the stand, the cow, the trough, the hen house, the milk churns
  leite: [
    [3.4, -1, 0.45],
    [4.4, -0.8, 0.45],
    [3.1, 2.4, 0.45],
    [3.7, 1.6, 0.45],
    [-4.3, -1.6, 0.35],
    [-3.5, -1.6, 0.35],
    [-4.7, 0.5, 0.7],
    [2.3, -0.8, 0.35],
    [2.6, -4.5, 0.45],
  ],
  // the canoe, the crates, the racks with fish and net, the hives
  pesca: [
    [3.2, -0.5, 0.45],
    [3.6, 0.6, 0.55],
    [4, 1.7, 0.45],
    [2, 3.85, 0.4],
    ...[-4.9, -4.25, -3.6, -2.95, -2.3].map((x) => [x, 2.6, 0.15] as const),
    ...[-5.2, -4.7, -4.2, -3.7, -3.2].map((x) => [x, -1.4, 0.15] as const),
    [3.7, -3, 0.45],
    [4.8, -2.8, 0.45],
  ],
};

function buildHive(x: number, z: number, yaw: number): Group {
  const { group, food } = hiveModel();
  food.visible = false; // hides the bee feed on the lid: only the player's own hives are fed
  return placeModel(group, x, z, yaw, 1.15);
}

/**
 * Builds the things that belong to a neighbour's profession. Simple parts are added to the yard, whose meshes are
 * merged later; complete models are returned.
 */
export const WORKPLACE_BUILDERS: Record<Profession, (yard: Group) => Group[]> = {
  horta: (yard) => {
    const { soil, ridge, hay, strawBand } = workplaceMaterials();
    const plants: Group[] = [];
    for (const [bedX, bedZ, crop] of [
      [-3.6, 1.2, 'cenoura'],
      [-1.8, 1.2, 'milho'],
      [-3.6, 3.2, 'abobora'],
      [-1.8, 3.2, 'cenoura'],
    ] as [number, number, CropKey][]) {
      add(yard, gBox(1.5, 0.12, 1.5), soil, bedX, 0.05, bedZ, false).receiveShadow = true;
      for (const ridgeZ of [-0.45, 0, 0.45])
        add(yard, gBox(1.4, 0.08, 0.2), ridge, bedX, 0.13, bedZ + ridgeZ, false);
      for (const dx of [-0.4, 0.4]) {
        for (const dz of [-0.4, 0.4]) {
          const plant = placeModel(
            cropMesh(crop, 3, true),
            bedX + dx,
            bedZ + dz,
            dx * 5 + dz,
            0.72,
          );
          plant.position.y = 0.12;
          plants.push(plant);
        }
      }
    }
    for (const [baleX, baleY, baleZ, yaw] of [
      [3, 0.2, -1.5, 0.1],
      [4, 0.2, -1.4, -0.08],
      [3.5, 0.6, -1.45, 0.3],
    ] as const) {
      const bale = addGroup(yard, [baleX, baleY, baleZ], [0, yaw, 0]);
      add(bale, gBox(0.9, 0.4, 0.5), hay);
      for (const tieX of [-0.25, 0.25])
        add(bale, gBox(0.05, 0.42, 0.52), strawBand, tieX, 0, 0, false);
    }
    for (const z of [-3.4, -2.5, -1.6, -0.7])
      plants.push(
        placeModel(cropMesh('girassol', 3, true), -5.3 + 0.12 * Math.sin(9 * z), z, z, 1.15),
      );
    // a stand with today's harvest
    const { carrot, pumpkin, leaf, red } = mats();
    const stand = addTable(yard, 3.9, 2.7, -0.35, 1.9);
    addFruitCrate(stand, -0.62, red, 0.09);
    addFruitCrate(stand, 0, carrot, 0.085);
    addFruitCrate(stand, 0.62, leaf, 0.11);
    addAwning(stand, 1.9);
    for (const [pumpkinX, pumpkinZ, size] of [
      [2.65, 3.5, 0.27],
      [3.1, 3.75, 0.2],
      [5.1, 3.1, 0.24],
    ] as const) {
      add(yard, ball(size, 10, 8), pumpkin, pumpkinX, 0.72 * size, pumpkinZ).scale.y = 0.76;
      add(yard, gCyl(0.03, 0.04, 0.12, 5), leaf, pumpkinX, 1.5 * size, pumpkinZ, false);
    }
    addWashingLine(yard, -4.1, -4.9, 0, [
      [0x4a74b8, 0.5, 0.85],
      [0x5fae45, 0.5, 0.55],
      [0xf6f0e2, 0.62, 0.62],
    ]);
    return [...plants, placeModel(buildScarecrow().group, -2.7, 2.2, 0.4, 0.9)];
  },

  leite: (yard) => {
    const { iron, wood, straw } = mats();
    for (const [churnX, churnZ] of [
      [2.3, -4.6],
      [2.9, -4.4],
      [2.35, -1.05],
      [2.2, -0.5],
    ] as const) {
      add(yard, gCyl(0.22, 0.24, 0.55, 14), iron, churnX, 0.28, churnZ);
      add(yard, gCyl(0.12, 0.2, 0.14, 14), iron, churnX, 0.62, churnZ);
      add(yard, gCyl(0.14, 0.14, 0.08, 14), iron, churnX, 0.73, churnZ, false);
    }
    const trough = addGroup(yard, [-3.9, 0, -1.6]);
    add(trough, gBox(1.4, 0.12, 0.6), wood, 0, 0.3, 0);
    for (const side of [-1, 1]) {
      add(trough, gBox(1.4, 0.3, 0.08), wood, 0, 0.42, 0.28 * side);
      add(trough, gBox(0.1, 0.3, 0.5), wood, 0.6 * side, 0.15, 0);
    }
    add(trough, gBox(1.2, 0.08, 0.45), straw, 0, 0.45, 0, false);
    const { white, milk, egg, cap, sack } = mats();
    const { cheese, red, cloth } = workplaceMaterials();
    // a stand with cheese, milk and eggs
    const stand = addTable(yard, 3.9, -0.9, -0.2, 1.9);
    add(stand, gBox(1.94, 0.03, 0.6), cloth, 0, 0.81, 0.06, false);
    add(stand, gBox(1.94, 0.22, 0.02), cloth, 0, 0.7, 0.385, false);
    for (const [cheeseX, cheeseY] of [
      [-0.62, 0.9],
      [-0.62, 1.05],
      [-0.25, 0.9],
    ] as const)
      add(stand, gCyl(0.18, 0.18, 0.14, 14), cheese, cheeseX, cheeseY, 0.02);
    for (const bottleX of [0.06, 0.22, 0.38]) {
      add(stand, gCyl(0.06, 0.065, 0.2, 9), milk, bottleX, 0.92, 0.08, false);
      add(stand, gCyl(0.035, 0.055, 0.09, 9), milk, bottleX, 1.06, 0.08, false);
      add(stand, gCyl(0.04, 0.04, 0.03, 9), cap, bottleX, 1.12, 0.08, false);
    }
    add(stand, gCyl(0.2, 0.15, 0.14, 12), sack, 0.7, 0.89, 0.03);
    for (let i = 0; i < 7; i++) {
      const angle = 1.05 * i;
      const distance = i === 6 ? 0 : 0.11;
      const position = [
        0.7 + distance * Math.cos(angle),
        0.98 + (distance ? 0 : 0.03),
        0.03 + distance * Math.sin(angle),
      ] as const;
      add(stand, gIco(0.055, 1), egg, ...position, false).scale.y = 1.25;
    }
    // the hen house
    const henHouse = addGroup(yard, [-4.7, 0, 0.5], [0, 0.5, 0]);
    for (const side of [-1, 1])
      for (const depthSign of [-1, 1])
        add(henHouse, gBox(0.09, 0.4, 0.09), wood, 0.45 * side, 0.2, 0.35 * depthSign, false);
    add(henHouse, gBox(1.1, 0.75, 0.9), white, 0, 0.76);
    add(henHouse, gBox(0.34, 0.42, 0.06), smooth(0x3a2a1c), 0, 0.66, 0.44, false);
    for (const side of [-1, 1])
      add(henHouse, gBox(0.8, 0.07, 1.15), red, 0.33 * side, 1.27, 0).rotation.z = -0.62 * side;
    add(henHouse, gBox(0.8, 0.4, 0.86), white, 0, 1.08, 0, false).scale.x = 0.7;
    add(henHouse, gBox(0.3, 0.04, 0.85), wood, 0, 0.23, 0.82).rotation.x = 0.52;
    addWashingLine(yard, -4.2, -4.4, 0.1, [
      [0xf2a7c0, 0.8, 0.7],
      [0xffffff, 0.95, 0.9],
      [0x8fb6e0, 0.45, 0.6],
    ]);
    return [
      placeModel(buildChicken().root, -3.8, 2.4, 0.6),
      placeModel(buildChicken().root, -2.9, 3.4, -1.2),
      placeModel(buildCow().root, 3.4, 2, -0.7),
    ];
  },

  pesca: (yard) => {
    const { wood, darkWood } = mats();
    const { red, darkRed, net } = workplaceMaterials();
    // fish drying on a line
    for (const side of [-1, 1])
      add(yard, gCyl(0.06, 0.07, 1.5, 8), darkWood, -3.6 + 1.3 * side, 0.75, 2.6);
    add(yard, gCyl(0.03, 0.03, 2.7, 6), wood, -3.6, 1.45, 2.6).rotation.z = Math.PI / 2;
    const fish = [0, 1, 2, 3, 4, 5].map((i) => {
      const fishModel = buildFish({ color: i % 2 ? 0x9fb4bd : 0xc7a27a, finColor: 0x6b7c70 });
      const hangingFish = new Group();
      hangingFish.add(fishModel);
      fishModel.scale.setScalar(0.42);
      fishModel.rotation.z = Math.PI / 2;
      hangingFish.position.set(-4.6 + 0.4 * i, 1.2, 2.6);
      return hangingFish;
    });
    // a canoe upside down on two stumps
    const canoe = addGroup(yard, [3.6, 0.55, 0.6], [0, 0.35, 0]);
    add(canoe, gIco(1, 2), red).scale.set(0.5, 0.36, 1.75);
    add(canoe, gBox(0.08, 0.1, 3.2), darkRed, 0, 0.34, 0, false);
    for (const side of [-1, 1]) add(canoe, gCyl(0.2, 0.24, 0.4, 9), darkWood, 0, -0.36, 0.9 * side);
    // a heap of nets, and one on a rack
    for (const [radius, netX, netZ] of [
      [0.42, -1.6, 3.7],
      [0.3, -1.15, 3.9],
    ] as const) {
      add(yard, gIco(radius, 1), net, netX, 0.12, netZ).scale.y = 0.5;
      add(
        yard,
        torusGeometry(radius * 0.8, 0.04, 16),
        smooth(0xe9e2c8),
        netX,
        0.3,
        netZ,
        false,
      ).rotation.x = 1.5;
    }
    for (const side of [-1, 1])
      add(yard, gCyl(0.06, 0.07, 1.7, 8), darkWood, -4.2 + side, 0.85, -1.4);
    for (let i = 0; i < 7; i++)
      add(yard, gBox(0.025, 1.1, 0.025), net, -4.95 + 0.25 * i, 1, -1.4, false);
    for (let i = 0; i < 5; i++)
      add(yard, gBox(1.9, 0.025, 0.025), net, -4.2, 0.5 + 0.25 * i, -1.4, false);
    for (const [crateX, crateY, crateZ] of [
      [1.9, 0.25, 3.9],
      [2.1, 0.72, 3.8],
    ] as const) {
      const fishCrate = addGroup(yard, [crateX, crateY, crateZ], [0, crateX, 0]);
      add(fishCrate, gBox(0.6, 0.45, 0.45), wood);
      for (const y of [-0.18, 0.18])
        add(fishCrate, gBox(0.64, 0.07, 0.49), darkWood, 0, y, 0, false);
    }
    add(yard, gCone(0.09, 0.3, 8), red, 2.1, 1.1, 3.8, false);
    // floats on the fence, oars against the drying rack
    const { white, orange } = mats();
    for (const [i, floatX] of [-5.4, -4.2, -3, 3, 4.2, 5.4].entries()) {
      const float = addGroup(yard, [floatX, 0.46, 5.12], [0, 0, 0.2 * (i % 3) - 0.2]);
      add(float, ball(0.15, 10, 8), i % 2 ? orange : red).scale.y = 1.25;
      add(float, gCyl(0.155, 0.155, 0.08, 12), white, 0, 0, 0, false);
    }
    for (const [oarX, lean] of [
      [-5.15, 0.16],
      [-4.95, 0.05],
    ] as const) {
      const oar = addGroup(yard, [oarX, 0, 2.75], [-0.12, 0, lean]);
      add(oar, gCyl(0.03, 0.03, 1.7, 6), wood, 0, 0.95, 0);
      add(oar, gBox(0.2, 0.55, 0.04), red, 0, 1.9, 0);
    }
    // lavender and daisies for the bees
    const lilacMaterial = smooth(0xa98be8);
    const leafMaterial = smooth(0x6fae3e);
    for (let i = 0; i < 34; i++) {
      const flowerX = 3 + 2.7 * ((i * 0.618) % 1);
      const flowerZ = -1.9 + 0.9 * ((i * 0.382 + 0.1) % 1);
      const height = 0.34 + 0.1 * (i % 3);
      add(yard, gCone(0.06, height, 5), leafMaterial, flowerX, height / 2, flowerZ, false);
      add(
        yard,
        gCyl(0.02, 0.05, 0.2, 6),
        i % 4 ? lilacMaterial : white,
        flowerX,
        height + 0.04,
        flowerZ,
        false,
      );
    }
    return [...fish, buildHive(3.7, -3, 0.2), buildHive(4.8, -2.8, -0.3)];
  },
};
