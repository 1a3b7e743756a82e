import { Group, type Material } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gBox, gCone, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { buildCow } from '../../engine/models/cow';
import { cropMesh } from '../../engine/models/crops';
import { buildFish } from '../../engine/models/fish';
import { buildChicken } from '../../engine/models/hen';
import { hiveModel } from '../../engine/models/hive';
import { mats, palette, smooth } from '../../engine/models/palette';
import { buildScarecrow } from '../../engine/models/scarecrow';
import type { CropKey } from '../../engine/world/crop-kinds';
import { addWashingLine } from './garden';

export type Trade = 'horta' | 'leite' | 'pesca';

const M = palette({
  soil: [0x6b4a30, { roughness: 1 }],
  ridge: [0x7d583a, { roughness: 1 }],
  hay: [0xe3c163, { roughness: 1 }],
  tie: [0xa9853a],
  net: [0xc9b98d, { roughness: 1 }],
  red: [0xb23a2e],
  redD: [0x7f2a22],
  cheese: [0xf4cf6a],
  cloth: [0xf6f0e2],
  stripe: [0x4f9a36],
});

/** Adds a table whose top is 0.8 m high. */
function addTable(yard: Group, x: number, z: number, turn: number, wide: number): Group {
  const { plank, woodD } = mats();
  const top = addGroup(yard, [x, 0, z], [0, turn, 0]);
  add(top, gBox(wide, 0.08, 0.75), plank, 0, 0.76);
  for (const s of [-1, 1])
    for (const e of [-1, 1])
      add(top, gBox(0.09, 0.74, 0.09), woodD, s * (wide / 2 - 0.1), 0.37, 0.27 * e, false);
  return top;
}

/** Adds a tilted crate with a heap of round fruit. */
function crate(on: Group, x: number, fruit: Material, size: number) {
  const { wood, woodD } = mats();
  const box = addGroup(on, [x, 0.88, 0.02], [0.22, 0, 0]);
  add(box, gBox(0.52, 0.16, 0.56), wood);
  for (const s of [-1, 1]) add(box, gBox(0.54, 0.2, 0.04), woodD, 0, 0.02, 0.28 * s, false);
  for (let k = 0; k < 9; k++) {
    const at = [
      0.16 * ((k % 3) - 1),
      0.1 + 0.03 * (k % 2),
      0.17 * (Math.floor(k / 3) - 1),
    ] as const;
    add(box, gIco(size, 1), fruit, ...at, false);
  }
}

/** Adds a striped awning over a table. */
function addAwning(on: Group, wide: number) {
  const { woodD } = mats();
  const { cloth, stripe } = M();
  for (const s of [-1, 1]) {
    add(on, gBox(0.08, 2, 0.08), woodD, (s * wide) / 2, 1, -0.32);
    add(on, gBox(0.08, 1.72, 0.08), woodD, (s * wide) / 2, 0.86, 0.5);
  }
  const roof = addGroup(on, [0, 1.9, 0.09], [0.3, 0, 0]);
  const count = 7;
  const one = (wide + 0.3) / count;
  for (let k = 0; k < count; k++) {
    const x = one * (k - (count - 1) / 2);
    add(roof, gBox(one, 0.05, 1.15), k % 2 ? cloth : stripe, x);
    add(roof, gBox(one, 0.16, 0.04), k % 2 ? cloth : stripe, x, -0.08, 0.56, false);
  }
}

/** Places a model in the yard and returns it. */
const at = <T extends Group>(thing: T, x: number, z: number, turn = 0, size = 1): T => {
  thing.position.set(x, 0, z);
  thing.rotation.y = turn;
  thing.scale.multiplyScalar(size);
  return thing;
};

/** Colliders of each trade's things, as circles. */
export const WORK_COLLIDERS: Record<
  Trade,
  readonly (readonly [x: number, z: number, r: number])[]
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

function hive(x: number, z: number, turn: number): Group {
  const { group, food } = hiveModel();
  food.visible = false; // hides the food on the hive's lid
  return at(group, x, z, turn, 1.15);
}

/**
 * Builds the things of a neighbour's trade. Simple parts are added to the yard, whose meshes are merged later; complete
 * models are returned.
 */
export const WORK_BUILDERS: Record<Trade, (yard: Group) => Group[]> = {
  horta: (yard) => {
    const { soil, ridge, hay, tie } = M();
    const plants: Group[] = [];
    for (const [bx, bz, crop] of [
      [-3.6, 1.2, 'cenoura'],
      [-1.8, 1.2, 'milho'],
      [-3.6, 3.2, 'abobora'],
      [-1.8, 3.2, 'cenoura'],
    ] as [number, number, CropKey][]) {
      add(yard, gBox(1.5, 0.12, 1.5), soil, bx, 0.05, bz, false).receiveShadow = true;
      for (const r of [-0.45, 0, 0.45])
        add(yard, gBox(1.4, 0.08, 0.2), ridge, bx, 0.13, bz + r, false);
      for (const dx of [-0.4, 0.4]) {
        for (const dz of [-0.4, 0.4]) {
          const plant = at(cropMesh(crop, 3, true), bx + dx, bz + dz, dx * 5 + dz, 0.72);
          plant.position.y = 0.12;
          plants.push(plant);
        }
      }
    }
    for (const [hx, hy, hz, turn] of [
      [3, 0.2, -1.5, 0.1],
      [4, 0.2, -1.4, -0.08],
      [3.5, 0.6, -1.45, 0.3],
    ] as const) {
      const bale = addGroup(yard, [hx, hy, hz], [0, turn, 0]);
      add(bale, gBox(0.9, 0.4, 0.5), hay);
      for (const s of [-0.25, 0.25]) add(bale, gBox(0.05, 0.42, 0.52), tie, s, 0, 0, false);
    }
    for (const z of [-3.4, -2.5, -1.6, -0.7])
      plants.push(at(cropMesh('girassol', 3, true), -5.3 + 0.12 * Math.sin(9 * z), z, z, 1.15));
    // a stand with today's harvest
    const { carrot, pumpkin, leaf, red } = mats();
    const stand = addTable(yard, 3.9, 2.7, -0.35, 1.9);
    crate(stand, -0.62, red, 0.09);
    crate(stand, 0, carrot, 0.085);
    crate(stand, 0.62, leaf, 0.11);
    addAwning(stand, 1.9);
    for (const [px, pz, size] of [
      [2.65, 3.5, 0.27],
      [3.1, 3.75, 0.2],
      [5.1, 3.1, 0.24],
    ] as const) {
      add(yard, ball(size, 10, 8), pumpkin, px, 0.72 * size, pz).scale.y = 0.76;
      add(yard, gCyl(0.03, 0.04, 0.12, 5), leaf, px, 1.5 * size, pz, false);
    }
    addWashingLine(yard, -4.1, -4.9, 0, [
      [0x4a74b8, 0.5, 0.85],
      [0x5fae45, 0.5, 0.55],
      [0xf6f0e2, 0.62, 0.62],
    ]);
    return [...plants, at(buildScarecrow().group, -2.7, 2.2, 0.4, 0.9)];
  },

  leite: (yard) => {
    const { iron, wood, straw } = mats();
    for (const [cx, cz] of [
      [2.3, -4.6],
      [2.9, -4.4],
      [2.35, -1.05],
      [2.2, -0.5],
    ] as const) {
      add(yard, gCyl(0.22, 0.24, 0.55, 14), iron, cx, 0.28, cz);
      add(yard, gCyl(0.12, 0.2, 0.14, 14), iron, cx, 0.62, cz);
      add(yard, gCyl(0.14, 0.14, 0.08, 14), iron, cx, 0.73, cz, false);
    }
    const trough = addGroup(yard, [-3.9, 0, -1.6]);
    add(trough, gBox(1.4, 0.12, 0.6), wood, 0, 0.3, 0);
    for (const s of [-1, 1]) {
      add(trough, gBox(1.4, 0.3, 0.08), wood, 0, 0.42, 0.28 * s);
      add(trough, gBox(0.1, 0.3, 0.5), wood, 0.6 * s, 0.15, 0);
    }
    add(trough, gBox(1.2, 0.08, 0.45), straw, 0, 0.45, 0, false);
    const { white, milk, egg, cap, sack } = mats();
    const { cheese, red, cloth } = M();
    // a stand with cheese, milk and eggs
    const stand = addTable(yard, 3.9, -0.9, -0.2, 1.9);
    add(stand, gBox(1.94, 0.03, 0.6), cloth, 0, 0.81, 0.06, false);
    add(stand, gBox(1.94, 0.22, 0.02), cloth, 0, 0.7, 0.385, false);
    for (const [cx, cy] of [
      [-0.62, 0.9],
      [-0.62, 1.05],
      [-0.25, 0.9],
    ] as const)
      add(stand, gCyl(0.18, 0.18, 0.14, 14), cheese, cx, cy, 0.02);
    for (const cx of [0.06, 0.22, 0.38]) {
      add(stand, gCyl(0.06, 0.065, 0.2, 9), milk, cx, 0.92, 0.08, false);
      add(stand, gCyl(0.035, 0.055, 0.09, 9), milk, cx, 1.06, 0.08, false);
      add(stand, gCyl(0.04, 0.04, 0.03, 9), cap, cx, 1.12, 0.08, false);
    }
    add(stand, gCyl(0.2, 0.15, 0.14, 12), sack, 0.7, 0.89, 0.03);
    for (let k = 0; k < 7; k++) {
      const a = 1.05 * k;
      const out = k === 6 ? 0 : 0.11;
      const place = [
        0.7 + out * Math.cos(a),
        0.98 + (out ? 0 : 0.03),
        0.03 + out * Math.sin(a),
      ] as const;
      add(stand, gIco(0.055, 1), egg, ...place, false).scale.y = 1.25;
    }
    // the hen house
    const coop = addGroup(yard, [-4.7, 0, 0.5], [0, 0.5, 0]);
    for (const s of [-1, 1])
      for (const e of [-1, 1])
        add(coop, gBox(0.09, 0.4, 0.09), wood, 0.45 * s, 0.2, 0.35 * e, false);
    add(coop, gBox(1.1, 0.75, 0.9), white, 0, 0.76);
    add(coop, gBox(0.34, 0.42, 0.06), smooth(0x3a2a1c), 0, 0.66, 0.44, false);
    for (const s of [-1, 1])
      add(coop, gBox(0.8, 0.07, 1.15), red, 0.33 * s, 1.27, 0).rotation.z = -0.62 * s;
    add(coop, gBox(0.8, 0.4, 0.86), white, 0, 1.08, 0, false).scale.x = 0.7;
    add(coop, gBox(0.3, 0.04, 0.85), wood, 0, 0.23, 0.82).rotation.x = 0.52;
    addWashingLine(yard, -4.2, -4.4, 0.1, [
      [0xf2a7c0, 0.8, 0.7],
      [0xffffff, 0.95, 0.9],
      [0x8fb6e0, 0.45, 0.6],
    ]);
    return [
      at(buildChicken().root, -3.8, 2.4, 0.6),
      at(buildChicken().root, -2.9, 3.4, -1.2),
      at(buildCow().root, 3.4, 2, -0.7),
    ];
  },

  pesca: (yard) => {
    const { wood, woodD } = mats();
    const { red, redD, net } = M();
    // fish drying on a line
    for (const s of [-1, 1]) add(yard, gCyl(0.06, 0.07, 1.5, 8), woodD, -3.6 + 1.3 * s, 0.75, 2.6);
    add(yard, gCyl(0.03, 0.03, 2.7, 6), wood, -3.6, 1.45, 2.6).rotation.z = Math.PI / 2;
    const fish = [0, 1, 2, 3, 4, 5].map((k) => {
      const one = buildFish({ color: k % 2 ? 0x9fb4bd : 0xc7a27a, fin: 0x6b7c70 });
      const hung = new Group();
      hung.add(one);
      one.scale.setScalar(0.42);
      one.rotation.z = Math.PI / 2;
      hung.position.set(-4.6 + 0.4 * k, 1.2, 2.6);
      return hung;
    });
    // a canoe upside down on two stumps
    const canoe = addGroup(yard, [3.6, 0.55, 0.6], [0, 0.35, 0]);
    add(canoe, gIco(1, 2), red).scale.set(0.5, 0.36, 1.75);
    add(canoe, gBox(0.08, 0.1, 3.2), redD, 0, 0.34, 0, false);
    for (const s of [-1, 1]) add(canoe, gCyl(0.2, 0.24, 0.4, 9), woodD, 0, -0.36, 0.9 * s);
    // a heap of nets, and one on a rack
    for (const [r, nx, nz] of [
      [0.42, -1.6, 3.7],
      [0.3, -1.15, 3.9],
    ] as const) {
      add(yard, gIco(r, 1), net, nx, 0.12, nz).scale.y = 0.5;
      add(yard, gTorus(r * 0.8, 0.04, 16), smooth(0xe9e2c8), nx, 0.3, nz, false).rotation.x = 1.5;
    }
    for (const s of [-1, 1]) add(yard, gCyl(0.06, 0.07, 1.7, 8), woodD, -4.2 + s, 0.85, -1.4);
    for (let k = 0; k < 7; k++)
      add(yard, gBox(0.025, 1.1, 0.025), net, -4.95 + 0.25 * k, 1, -1.4, false);
    for (let k = 0; k < 5; k++)
      add(yard, gBox(1.9, 0.025, 0.025), net, -4.2, 0.5 + 0.25 * k, -1.4, false);
    for (const [bx, by, bz] of [
      [1.9, 0.25, 3.9],
      [2.1, 0.72, 3.8],
    ] as const) {
      const crate = addGroup(yard, [bx, by, bz], [0, bx, 0]);
      add(crate, gBox(0.6, 0.45, 0.45), wood);
      for (const y of [-0.18, 0.18]) add(crate, gBox(0.64, 0.07, 0.49), woodD, 0, y, 0, false);
    }
    add(yard, gCone(0.09, 0.3, 8), red, 2.1, 1.1, 3.8, false);
    // floats on the fence, oars against the drying rack
    const { white, orange } = mats();
    for (const [k, fx] of [-5.4, -4.2, -3, 3, 4.2, 5.4].entries()) {
      const float = addGroup(yard, [fx, 0.46, 5.12], [0, 0, 0.2 * (k % 3) - 0.2]);
      add(float, ball(0.15, 10, 8), k % 2 ? orange : red).scale.y = 1.25;
      add(float, gCyl(0.155, 0.155, 0.08, 12), white, 0, 0, 0, false);
    }
    for (const [ox, lean] of [
      [-5.15, 0.16],
      [-4.95, 0.05],
    ] as const) {
      const oar = addGroup(yard, [ox, 0, 2.75], [-0.12, 0, lean]);
      add(oar, gCyl(0.03, 0.03, 1.7, 6), wood, 0, 0.95, 0);
      add(oar, gBox(0.2, 0.55, 0.04), red, 0, 1.9, 0);
    }
    // lavender and daisies for the bees
    const lilac = smooth(0xa98be8);
    const leaf = smooth(0x6fae3e);
    for (let k = 0; k < 34; k++) {
      const fx = 3 + 2.7 * ((k * 0.618) % 1);
      const fz = -1.9 + 0.9 * ((k * 0.382 + 0.1) % 1);
      const high = 0.34 + 0.1 * (k % 3);
      add(yard, gCone(0.06, high, 5), leaf, fx, high / 2, fz, false);
      add(yard, gCyl(0.02, 0.05, 0.2, 6), k % 4 ? lilac : white, fx, high + 0.04, fz, false);
    }
    return [...fish, hive(3.7, -3, 0.2), hive(4.8, -2.8, -0.3)];
  },
};
