import type { Group, Material } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { houseGlow } from '../../engine/models/glow';
import { mats, PLANT_SETTINGS, palette } from '../../engine/models/palette';
import {
  addWorkerWindow,
  HOUSE_FRONT_Z,
  HOUSE_MIDDLE_Z,
  workerHouseMats,
} from '../../engine/models/worker-house-parts';
import { crownShape } from '../../engine/world/wild-shapes';

const M = palette({
  soil: [0x5f4228, { roughness: 1 }],
  green: [0x5aa03c, PLANT_SETTINGS],
  pale: [0x7fb850, PLANT_SETTINGS],
  rose: [0xf06a8a, PLANT_SETTINGS],
  sunny: [0xf5d04a, PLANT_SETTINGS],
  snow: [0xffffff, PLANT_SETTINGS],
  lilac: [0xb07ae0, PLANT_SETTINGS],
  coral: [0xf08a3a, PLANT_SETTINGS],
  leaves: [0x86c452, { vertexColors: true, ...PLANT_SETTINGS }],
  fresh: [0x9ad45e, { vertexColors: true, ...PLANT_SETTINGS }],
  cut: [0xd9b27a],
  bark: [0x7a5232],
});

/** Position of the lantern at the gate, in the homestead's coordinates. */
export const LANTERN = { x: -1.95, z: 5.45 };

/** Adds what a worker's house lacks: lit windows, also at the sides, and a chimney on the smallest one. */
export function addHouseDetails(house: Group, level: number, halfWidth: number): void {
  const m = workerHouseMats(level);
  const high = 0.6 * (2 + 0.25 * (level - 1));
  const side = Math.max(halfWidth - 0.78, 0.97);
  const pane = (at: Group, x: number, z: number) =>
    add(at, gBox(0.5, 0.4, 0.115), houseGlow, x, high, z, false);
  for (const s of [-1, 1]) {
    pane(house, s * side, HOUSE_FRONT_Z + 0.02);
    const wall = addGroup(house, [s * halfWidth, 0, HOUSE_MIDDLE_Z], [0, (s * Math.PI) / 2, 0]);
    addWorkerWindow(wall, m, 0, high, 0.03, true);
    pane(wall, 0, 0.03);
  }
  if (level > 1) return;
  add(house, gBox(0.5, 1.25, 0.5), m.stone, -0.75, 3, HOUSE_MIDDLE_Z - 0.75);
  add(house, gBox(0.62, 0.12, 0.62), m.stoneD, -0.75, 3.66, HOUSE_MIDDLE_Z - 0.75);
}

/** Adds a flower bed beside the path, from `from` to `to` metres away from it, around `z`. */
function addFlowerBed(
  yard: Group,
  side: number,
  from: number,
  to: number,
  z: number,
  random: () => number,
) {
  const { soil, green, pale, rose, sunny, snow, lilac, coral } = M();
  const petals = [rose, sunny, snow, lilac, coral];
  const first = Math.floor(5 * random());
  add(
    yard,
    gBox(to - from, 0.1, 0.55),
    soil,
    (side * (from + to)) / 2,
    0.05,
    z,
    false,
  ).receiveShadow = true;
  const count = Math.round((to - from) / 0.21);
  for (let k = 0; k < count; k++) {
    const x = side * (from + ((k + 0.5) * (to - from)) / count);
    const at = z + (k % 2 ? 0.13 : -0.12);
    const high = 0.26 + 0.24 * random();
    // one shared geometry, scaled: a geometry for each height would fill the cache
    add(yard, gCone(0.19, 1, 5), k % 2 ? green : pale, x, high / 2, at, false).scale.y =
      high + 0.12;
    // groups of three in one colour, as if planted
    const petal = petals[(first + Math.floor(k / 3)) % petals.length] ?? rose;
    for (const [dx, dy, dz] of [
      [-0.07, 0.09, 0.06],
      [0.08, 0.05, 0.1],
    ] as const)
      add(yard, gCone(0.1, 0.07, 5), petal, x + dx, high + dy, at + dz, false);
  }
}

/** Adds a round bush with blossoms. */
function addBush(yard: Group, x: number, z: number, size: number, petal: Material) {
  for (const [dx, dz, k] of [
    [0, 0, 1],
    [0.62, 0.28, 0.66],
  ] as const) {
    const wide = size * k;
    const at = [x + dx * size, z + dz * size] as const;
    const ball = add(yard, crownShape(), k < 1 ? M().fresh : M().leaves, at[0], 0.42 * wide, at[1]);
    ball.scale.set(wide, 0.85 * wide, wide);
    ball.rotation.y = 5 * x + 9 * k;
    for (let n = 0; n < 8; n++) {
      const a = 2.4 * n + x;
      const up = 0.3 + 0.08 * n;
      const out = wide * Math.sqrt(1 - up * up) * 0.97;
      const spot = [
        at[0] + out * Math.cos(a),
        wide * (0.42 + 0.83 * up),
        at[1] + out * Math.sin(a),
      ] as const;
      add(yard, gCone(0.1, 0.1, 5), petal, ...spot, false);
    }
  }
}

/**
 * Adds beds, bushes, bench, lantern and firewood to a yard; `halfWidth` is that of the house. The same `seed` gives the
 * same garden.
 */
export function addGarden(yard: Group, halfWidth: number, seed: number): void {
  const random = mulberry32(Math.abs(seed));
  const { woodD, plank, iron } = mats();
  const { cut, bark, rose, snow, lilac, sunny } = M();
  const first = [rose, lilac, snow][Math.abs(seed) % 3] ?? rose;
  for (const s of [-1, 1]) {
    addFlowerBed(yard, s, 1.15, halfWidth + 0.1, -1.62, random);
    addFlowerBed(yard, s, 1.9, 5.6, 4.55, random);
    addBush(yard, 6.3 * s, 5.6, 0.66, first);
    addBush(yard, 6.7 * s, -0.6, 0.55, snow);
    addBush(yard, 6.4 * s, -6.8, 0.85, sunny);
  }
  addBush(yard, -2.4, -6.9, 0.75, first);
  addBush(yard, 1.6, -6.9, 0.8, snow);

  // a bench outside the gate
  const bench = addGroup(yard, [-3.7, 0, 5.75]);
  for (const z of [-0.11, 0.11]) add(bench, gBox(1.5, 0.06, 0.18), plank, 0, 0.44, z);
  add(bench, gBox(1.5, 0.16, 0.05), plank, 0, 0.78, -0.24);
  for (const s of [-1, 1]) {
    add(bench, gBox(0.09, 0.44, 0.36), woodD, 0.6 * s, 0.22, 0);
    add(bench, gBox(0.07, 0.5, 0.06), woodD, 0.6 * s, 0.64, -0.25, false);
  }

  const lamp = addGroup(yard, [LANTERN.x, 0, LANTERN.z]);
  add(lamp, gBox(0.12, 2, 0.12), woodD, 0, 1);
  add(lamp, gBox(0.5, 0.08, 0.08), woodD, 0.2, 1.92);
  add(lamp, gBox(0.26, 0.05, 0.26), iron, 0.38, 1.78, 0, false);
  add(lamp, gBox(0.2, 0.26, 0.2), houseGlow, 0.38, 1.62, 0, false);
  add(lamp, gBox(0.25, 0.05, 0.25), iron, 0.38, 1.47, 0, false);

  // firewood beside the house
  const pile = addGroup(yard, [halfWidth + 1.5, 0, -5.3]);
  for (let row = 0; row < 3; row++) {
    for (let k = 0; k < 5 - row; k++) {
      const x = 0.24 * (k - (4 - row) / 2);
      const y = 0.13 + 0.21 * row;
      add(pile, gCyl(0.12, 0.12, 0.8, 6), bark, x, y, 0, row < 1).rotation.x = Math.PI / 2;
      add(pile, gCyl(0.09, 0.09, 0.82, 6), cut, x, y, 0, false).rotation.x = Math.PI / 2;
    }
  }
}

/** Adds a washing line between two posts. */
export function addWashingLine(
  yard: Group,
  x: number,
  z: number,
  turn: number,
  cloths: readonly (readonly [colour: number, wide: number, high: number])[],
): void {
  const line = addGroup(yard, [x, 0, z], [0, turn, 0]);
  const { woodD, white } = mats();
  const long = cloths.reduce((sum, [, wide]) => sum + wide + 0.12, 0.3);
  for (const s of [-1, 1]) add(line, gCyl(0.05, 0.06, 1.85, 7), woodD, (s * long) / 2, 0.92);
  add(line, gBox(long, 0.02, 0.02), white, 0, 1.74, 0, false);
  let at = -long / 2 + 0.21;
  cloths.forEach(([colour, wide, high], n) => {
    const cloth = add(
      line,
      gBox(wide, high, 0.03),
      stdMat(colour),
      at + wide / 2,
      1.74 - high / 2,
      0.03,
    );
    cloth.rotation.x = 0.08 * ((n % 3) - 1);
    at += wide + 0.12;
  });
}
