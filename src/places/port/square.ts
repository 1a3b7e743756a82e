import { ConeGeometry, Group, type Material } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gBox, gCyl, gIco, gTorus, sharedGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats, palette } from '../../engine/models/palette';
import { addSack } from '../../engine/models/props';
import { addPerchedGull } from '../scenery/gulls';

// Furnishes the square between the village and the sea: flower beds, tables with parasols, a flower cart, crates of
// goods, a crane, and washing between the houses.

/** Tables with parasols and a small lamp, as [x, z]. */
export const TABLES = [
  [-11.7, 0.8],
  [-11.6, 5.2],
] as const;

/** Colliders of the square's things: x, z and radius. */
export const SQUARE_COLLIDERS = [
  // flower beds, two circles each
  [-5, 1, 0.8],
  [-3.8, 1, 0.8],
  [3.8, 1, 0.8],
  [5, 1, 0.8],
  ...TABLES.map(([x, z]) => [x, z, 0.9] as const),
  // flower cart, crates of the market and of the fishmonger
  [9.1, 0.9, 0.9],
  [12.2, 3.3, 0.8],
  [24.3, 3.2, 0.8],
  // crane, boat on trestles
  [-14, 8.2, 0.7],
  [-19, 7.9, 0.8],
  [-17.6, 7.9, 0.8],
] as const;

const M = palette({
  red: [0xe0483c],
  cream: [0xfbf1dc],
  blue: [0x3f8fc4],
  yellow: [0xf5c93f],
  pink: [0xf07aa0],
  kerb: [0xd8ccb2],
  soil: [0x6b4a30],
  orange: [0xf59a2a],
  hull: [0xc94f3c],
  rope: [0xc9a870],
  fish: [0x8fb0c8, { roughness: 0.4 }],
  ice: [0xe6f5fb],
});

const BLOOM_COLOURS = ['red', 'yellow', 'cream', 'pink'] as const;
const bloomMaterial = (k: number) => M()[BLOOM_COLOURS[k % BLOOM_COLOURS.length] ?? 'red'];

/** Adds a raised flower bed with an orange tree. */
function addFlowerBed(group: Group, x: number, z: number): void {
  const { leaf, leafD, stem } = mats();
  const paint = M();
  const one = addGroup(group, [x, 0, z]);
  add(one, gBox(2.7, 0.34, 1.5), paint.kerb, 0, 0.17, 0).receiveShadow = true;
  add(one, gBox(2.42, 0.04, 1.22), paint.soil, 0, 0.35, 0, false).receiveShadow = true;
  for (let k = 0; k < 16; k++) {
    const dx = 0.3 * ((k % 8) - 3.5);
    const dz = (k < 8 ? -0.42 : 0.42) + 0.06 * Math.sin(5 * k);
    const tuft = add(one, gIco(0.2, 0), k % 3 ? leaf : leafD, dx, 0.42, dz, false);
    tuft.rotation.y = k;
    add(one, gIco(0.1, 0), bloomMaterial(k), dx + 0.05, 0.6, dz + 0.03, false);
  }
  add(one, gCyl(0.07, 0.1, 1.1, 7), stem, 0, 0.9, 0);
  for (const [dx, y, dz, r] of [
    [0, 1.9, 0, 0.68],
    [0.36, 1.68, 0.16, 0.46],
    [-0.36, 1.72, -0.08, 0.48],
  ] as const) {
    add(one, gIco(r, 1), r > 0.5 ? leaf : leafD, dx, y, dz);
  }
  for (let k = 0; k < 9; k++) {
    const turn = 2.4 * k;
    const y = 1.6 + 0.09 * k;
    const far = 0.72 - 0.05 * Math.abs(k - 3);
    add(one, gIco(0.09, 0), paint.orange, far * Math.sin(turn), y, far * Math.cos(turn), false);
  }
}

const parasolWedge = () =>
  sharedGeometry('parasol', () => new ConeGeometry(1.4, 0.5, 1, 1, true, 0, Math.PI / 4));

/** Adds a table with three stools and a parasol. */
function addTable(group: Group, x: number, z: number, stripe: Material): void {
  const { plank, woodD, white } = mats();
  const { cream, red } = M();
  const one = addGroup(group, [x, 0, z], [0, x + z, 0]);
  add(one, gCyl(0.035, 0.035, 3.1, 6), white, 0, 1.55, 0);
  // the parasol's rim is above everybody's hat
  const shade = addGroup(one, [0, 3, 0], [0.07, 0, 0.05]);
  for (let k = 0; k < 8; k++) {
    add(shade, parasolWedge(), k % 2 ? cream : stripe).rotation.y = (k * Math.PI) / 4;
  }
  add(one, gCyl(0.55, 0.55, 0.06, 14), plank, 0, 0.74, 0);
  add(one, gCyl(0.07, 0.2, 0.72, 8), woodD, 0, 0.36, 0);
  for (const [dx, dz, cup] of [
    [0.25, 0.18, cream],
    [-0.2, 0.22, red],
  ] as const) {
    add(one, gCyl(0.06, 0.05, 0.12, 7), cup, dx, 0.83, dz, false);
  }
  for (let k = 0; k < 3; k++) {
    const turn = 2.1 * k;
    const at = [0.86 * Math.sin(turn), 0.44, 0.86 * Math.cos(turn)] as const;
    add(one, gCyl(0.2, 0.2, 0.07, 8), stripe, ...at);
    add(one, gCyl(0.05, 0.15, 0.4, 6), woodD, at[0], 0.21, at[2], false);
  }
}

/** Adds a hand cart full of cut flowers. */
function addFlowerCart(group: Group, x: number, z: number): void {
  const { plank, woodD, leaf, iron } = mats();
  const paint = M();
  const cart = addGroup(group, [x, 0, z], [0, -0.22, 0]);
  add(cart, gBox(1.5, 0.3, 0.85), paint.blue, 0, 0.72, 0).receiveShadow = true;
  add(cart, gBox(1.56, 0.06, 0.91), paint.cream, 0, 0.88, 0, false);
  for (const side of [-1, 1]) {
    const wheel = add(cart, gTorus(0.34, 0.045, 14), woodD, 0.25, 0.36, 0.48 * side);
    for (let k = 0; k < 3; k++) {
      add(wheel, gBox(0.64, 0.05, 0.04), woodD, 0, 0, 0, false).rotation.z = (k * Math.PI) / 3;
    }
    add(cart, gBox(0.8, 0.06, 0.06), plank, -1.05, 0.74, 0.34 * side).rotation.z = -0.12;
    add(cart, gCyl(0.03, 0.03, 1.35, 5), woodD, 0.66, 1.5, 0.36 * side);
    add(cart, gCyl(0.03, 0.03, 1.15, 5), woodD, -0.66, 1.4, 0.36 * side);
  }
  add(cart, gBox(0.07, 0.6, 0.07), woodD, -0.6, 0.3, 0);
  for (let k = 0; k < 6; k++) {
    const strip = add(cart, gBox(0.3, 0.05, 1.15), k % 2 ? paint.cream : paint.red);
    strip.position.set(0.29 * (k - 2.5), 2.08 + 0.04 * (k - 2.5), 0);
  }
  for (let k = 0; k < 8; k++) {
    const dx = 0.36 * ((k % 4) - 1.5);
    const dz = k < 4 ? -0.2 : 0.2;
    const high = k < 4 ? 0.12 : 0;
    add(cart, gCyl(0.14, 0.1, 0.24, 8), iron, dx, 1.02 + high, dz, false);
    add(cart, gIco(0.17, 0), leaf, dx, 1.2 + high, dz, false);
    for (const [fx, fz] of [
      [0, 0.09],
      [0.1, -0.04],
      [-0.1, -0.02],
    ] as const) {
      add(cart, gIco(0.085, 0), bloomMaterial(k), dx + fx, 1.34 + high, dz + fz, false);
    }
  }
}

/** Adds tilted crates, one for each material in `goods`. */
function addDisplay(group: Group, x: number, z: number, goods: readonly Material[]): void {
  const { plank, woodD } = mats();
  const stand = addGroup(group, [x, 0, z]);
  goods.forEach((paint, i) => {
    const low = i < 2;
    const at = [i % 2 ? 0.4 : -0.4, low ? 0.42 : 0.78, low ? 0.36 : -0.24] as const;
    add(stand, gBox(0.72, at[1], 0.5), woodD, at[0], at[1] / 2 - 0.06, at[2]);
    const crate = addGroup(stand, [...at], [0.35, 0, 0]);
    add(crate, gBox(0.76, 0.2, 0.56), plank, 0, 0, 0).receiveShadow = true;
    for (let k = 0; k < 8; k++) {
      const dx = 0.17 * ((k % 4) - 1.5);
      add(crate, gIco(0.11, 0), paint, dx, 0.12, k < 4 ? -0.13 : 0.12, false).rotation.y = k;
    }
  });
}

/** Adds the crane that unloads boats. */
function addCrane(group: Group, x: number, z: number): void {
  const { plank, woodD, iron } = mats();
  const { rope } = M();
  const one = addGroup(group, [x, 0, z], [0, 0.55, 0]);
  add(one, gCyl(0.5, 0.6, 0.3, 8), woodD, 0, 0.15, 0).receiveShadow = true;
  add(one, gCyl(0.13, 0.17, 3.3, 8), woodD, 0, 1.8, 0);
  add(one, gBox(0.16, 3.5, 0.18), plank, -1.15, 2.75, 0).rotation.z = 0.85;
  add(one, gBox(0.05, 2.5, 0.05), rope, -1.2, 3.65, 0, false).rotation.z = 1.35;
  const drum = add(one, gCyl(0.16, 0.16, 0.5, 10), rope, 0.02, 1, 0.26, false);
  drum.rotation.z = Math.PI / 2;
  add(one, gTorus(0.22, 0.03, 10), iron, 0.34, 1, 0.26, false).rotation.y = Math.PI / 2;
  add(one, gBox(0.03, 1.5, 0.03), rope, -2.42, 3.15, 0, false);
  add(one, gBox(0.8, 0.55, 0.6), plank, -2.42, 2.2, 0);
  for (const y of [1.98, 2.42]) add(one, gBox(0.86, 0.08, 0.66), woodD, -2.42, y, 0, false);
}

/** Adds a rowing boat on trestles, with pots of paint beside it. */
function addTrestleBoat(group: Group, x: number, z: number): void {
  const { woodD, white } = mats();
  const { hull, cream, blue } = M();
  for (const side of [-1, 1]) {
    add(group, gBox(0.1, 0.5, 1.2), woodD, x + 0.8 * side, 0.25, z);
  }
  const boat = addGroup(group, [x, 0.5, z]);
  add(boat, ball(1, 16, 10), hull).scale.set(1.65, 0.55, 0.66);
  add(boat, gTorus(1, 0.06, 22), cream, 0, 0.02, 0).scale.set(1.68, 0.68, 1);
  boat.children[1]?.rotateX(Math.PI / 2);
  add(boat, gBox(2.2, 0.08, 0.08), white, 0, 0.54, 0);
  for (const [dx, paint] of [
    [0.5, blue],
    [0.85, hull],
  ] as const) {
    add(group, gCyl(0.13, 0.12, 0.22, 9), white, x + dx, 0.11, z + 1);
    add(group, gCyl(0.11, 0.11, 0.02, 9), paint, x + dx, 0.23, z + 1, false);
  }
}

/** Adds a washing line between two houses; `first` varies the clothes. */
function addWashingLine(group: Group, x: number, z: number, first: number): void {
  const paint = M();
  const line = [paint.cream, paint.blue, paint.yellow, paint.red, paint.pink];
  add(group, gBox(3.2, 0.02, 0.02), paint.rope, x, 2.62, z, false);
  for (let k = 0; k < 4; k++) {
    const long = 0.5 + 0.16 * ((k + first) % 3);
    const cloth = line[(k + first) % line.length] ?? paint.cream;
    const piece = add(group, gBox(0.48, long, 0.03), cloth, x + 0.6 * (k - 1.5), 2.6 - long / 2, z);
    piece.rotation.x = 0.08 * (k % 2 ? 1 : -1);
  }
}

/** Adds bollards along the quay, some with a gull on top. */
function addBollards(group: Group): void {
  const { iron } = mats();
  const { rope } = M();
  [-24.5, -20.5, -11.5, -5.5, 5.5, 10, 16, 22].forEach((x, i) => {
    add(group, gCyl(0.15, 0.2, 0.4, 10), iron, x, 0.28, 9.72);
    add(group, gCyl(0.23, 0.2, 0.1, 10), iron, x, 0.52, 9.72);
    if (i % 2) addPerchedGull(group, x, 0.57, 9.72, 2.2 * i);
    else {
      for (const [r, y] of [
        [0.3, 0.15],
        [0.26, 0.22],
      ] as const) {
        add(group, gTorus(r, 0.045, 12), rope, x + 0.75, y, 9.6, false).rotation.x = Math.PI / 2;
      }
    }
  });
}

/** Adds low fences with flowers around the village. */
function addFences(group: Group): void {
  const { white, leaf, leafD } = mats();
  const run = (long: number, x: number, z: number, turn: number) => {
    const side = addGroup(group, [x, 0, z], [0, turn, 0]);
    for (const y of [0.3, 0.6]) add(side, gBox(long, 0.07, 0.05), white, 0, y, 0, false);
    for (let at = -long / 2; at <= long / 2; at += 0.5) {
      add(side, gBox(0.13, 0.82, 0.06), white, at, 0.41, 0.04, false);
    }
    for (let at = -long / 2 + 1; at < long / 2; at += 2.7) {
      const k = Math.round(at + long);
      const bush = add(side, gIco(0.5, 0), k % 2 ? leaf : leafD, at, 0.3, -0.5, false);
      bush.scale.set(1.3, 1, 0.8);
      for (let n = 1; n < 4; n++) {
        const far = 0.24 * (n - 2);
        add(
          side,
          gIco(0.1, 0),
          bloomMaterial(k + n),
          at + far,
          0.72 - 0.5 * far * far,
          -0.36,
          false,
        );
      }
    }
  };
  run(53, 0, -31.3, 0);
  run(28, -27.2, -17, Math.PI / 2);
  run(28, 27.2, -17, -Math.PI / 2);
}

/** Builds everything in this module as one merged model. */
export function buildSquare(): Group {
  const group = new Group();
  const paint = M();
  addFlowerBed(group, -4.4, 1);
  addFlowerBed(group, 4.4, 1);
  TABLES.forEach(([x, z], i) => {
    addTable(group, x, z, i ? paint.blue : paint.red);
  });
  addFlowerCart(group, 9.1, 0.9);
  addDisplay(group, 12.2, 3.3, [paint.orange, paint.red, paint.yellow, mats().stalk]);
  addDisplay(group, 24.3, 3.2, [paint.fish, paint.ice, paint.fish, paint.fish]);
  addSack(group, mats().sack, mats().stem, 13, 4.6, 0.26);
  addCrane(group, -14, 8.2);
  addTrestleBoat(group, -18.3, 7.9);
  addWashingLine(group, -15, -8.2, 0);
  addWashingLine(group, 15, -8.2, 2);
  addWashingLine(group, -15, -20.2, 3);
  addWashingLine(group, 15, -20.2, 1);
  addBollards(group);
  addFences(group);
  return mergeModel(group);
}
