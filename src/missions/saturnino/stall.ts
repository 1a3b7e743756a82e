import { Group, type Object3D, PlaneGeometry } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, sharedGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats, palette, smooth } from '../../engine/models/palette';
import { signMat } from '../../engine/models/signs';
import { atFish } from '../../engine/world/roads';
import { obstacles } from '../../engine/world/solid';
import { vizBarrel } from '../../places/neighbours/homestead';
import { type NeighbourDef, vizAng, vizL2W } from '../../places/neighbours/neighbours';
import { FISH, pondFishKeys } from '../../production/fishing/fish';

// Model of Saturnino's stall. x points to the side and z to the front; he stands at (0, 0.6), the counter on his right.

const materials = palette({
  light: [0xa9743f],
  blue: [0x2f8fb8],
  cream: [0xf6f0e2],
  ice: [0xe6f3fa, { roughness: 0.3 }],
  cube: [0xc4e2f2, { roughness: 0.15 }],
  water: [0x6fbfe0, { roughness: 0.2 }],
  eye: [0x1c1a18],
});

const COUNTER = { x: -2.35, z: 0.35 };
const SLOPE = 0.16;

/** Position, rotation and scale of each fish on the ice: [x, z, turn, scale]. */
const ICE_FISH = [
  [-0.95, 0.22, 0.3, 1],
  [-0.5, -0.18, -0.2, 0.9],
  [-0.05, 0.2, 0.15, 1.15],
  [0.4, -0.2, -0.35, 1],
  [0.85, 0.18, 0.25, 1.25],
  [0.95, -0.24, -0.1, 0.85],
  [-0.9, -0.26, 0.1, 0.8],
] as const;

/** Circles that the player can't walk through: [x, z, radius]. */
const COLLIDERS: readonly (readonly [number, number, number])[] = [
  ...[0, 1, 2, 3, 4].map((k) => [-3.55 + 0.6 * k, 0.4, 0.62] as const),
  [-3.35, -1.25, 0.6],
  [-1.75, -1.3, 0.6],
  [1.55, -0.95, 0.48],
  [1.15, -0.1, 0.3],
];

/** Adds a small fish that faces +x. */
export function satPeixe(
  parent: Object3D,
  x: number,
  y: number,
  z: number,
  color: number,
  turn: number,
  size: number,
): Group {
  const fish = addGroup(parent, [x, y, z], [0, turn, 0], size);
  const skin = smooth(color, { metalness: 0.25, roughness: 0.4 });
  add(fish, gIco(0.16, 1), skin).scale.set(1.75, 0.42, 0.62);
  const tail = add(fish, gCone(0.1, 0.18, 4), skin, -0.34, 0, 0, false);
  tail.rotation.z = -Math.PI / 2;
  tail.scale.x = 0.3;
  add(fish, gIco(0.022, 1), materials().eye, 0.19, 0.035, 0.045, false);
  return fish;
}

/** Returns the colour of the n-th kind of fish in the pond. */
const pondFishColour = (n: number) =>
  FISH[pondFishKeys().at(n % pondFishKeys().length) ?? '']?.color ?? 0xc9d3dc;

/** Builds the stall and its colliders. */
export function satBanca(def: NeighbourDef): Group {
  const site = new Group();
  site.position.set(def.x, 0, def.z);
  site.rotation.y = vizAng(def);
  const at = addGroup(site, [COUNTER.x, 0, COUNTER.z]);
  addCounter(at);
  addRoof(at);
  addScale(at);
  addSurroundings(site);
  for (const [x, z, r] of COLLIDERS) obstacles.push({ ...vizL2W(def, x, z), r });
  const yard = vizL2W(def, -1.1, -0.1);
  atFish.set(yard.x, yard.z, 3.3);
  return mergeModel(site);
}

function addCounter(at: Group) {
  const { light, ice, cube } = materials();
  const { woodD } = mats();
  add(at, gBox(2.8, 0.12, 1.1), light, 0, 0.9);
  add(at, gBox(2.6, 0.5, 0.07), woodD, 0, 0.6, 0.46);
  for (const x of [-1.25, 1.25])
    for (const z of [-0.42, 0.42]) add(at, gBox(0.12, 0.86, 0.12), woodD, x, 0.43, z);
  const tray = addGroup(at, [0, 1.02, 0], [SLOPE, 0, 0]);
  add(tray, gBox(2.5, 0.16, 0.92), ice);
  for (const z of [-0.49, 0.49]) add(tray, gBox(2.6, 0.2, 0.06), woodD, 0, 0.01, z);
  for (let k = 0; k < 26; k++) {
    const piece = add(tray, gBox(0.09, 0.07, 0.08), cube, 0, 0.1, 0, false);
    // spreads the ice cubes evenly, without visible rows
    piece.position.x = 2.3 * ((k * 0.618) % 1) - 1.15;
    piece.position.z = 0.8 * ((k + 0.5) / 26) - 0.4;
    piece.rotation.set(0.3 * Math.sin(k), 1.7 * k, 0.3 * Math.cos(k));
  }
  for (const [n, [x, z, turn, size]] of ICE_FISH.entries())
    satPeixe(tray, x, 0.12, z, pondFishColour(n), turn, size);
}

function addRoof(at: Group) {
  const { blue, cream } = materials();
  const { woodD } = mats();
  for (const x of [-1.5, 1.5]) {
    add(at, gBox(0.12, 2.5, 0.12), woodD, x, 1.25, -1);
    add(at, gBox(0.12, 3.05, 0.12), woodD, x, 1.525, 0.66);
  }
  const cover = addGroup(at, [0, 2.6, -0.19], [-SLOPE, 0, 0]);
  for (let k = 0; k < 8; k++) {
    const x = 0.425 * (k - 3.5);
    const cloth = k % 2 ? cream : blue;
    add(cover, gBox(0.425, 0.06, 1.86), cloth, x);
    const disc = add(at, gCyl(0.2, 0.2, 0.04, 16), cloth, x, 2.52, 0.74, false);
    disc.rotation.x = Math.PI / 2;
  }
  const words = signMat('Peixaria do Saturnino', 460, 72, '#2f6f8f', '#fff6dc');
  const face = sharedGeometry('satSign', () => new PlaneGeometry(2.94, 0.46));
  const sign = addGroup(at, [0, 2.82, 0.76]);
  add(sign, gBox(3.05, 0.5, 0.07), woodD);
  add(sign, face, words, 0, 0, 0.04, false);
  add(sign, face, words, 0, 0, -0.04, false).rotation.y = Math.PI;
}

/** Builds the scale that hangs from the roof: a rod with a yellow weight, and a pan on three strings. */
function addScale(at: Group) {
  const { iron, brass, woodD } = mats();
  const hung = addGroup(at, [1.05, 0, 0.2]);
  add(hung, gCyl(0.02, 0.02, 0.3, 6), woodD, 0, 2.5, 0, false);
  add(hung, gCyl(0.13, 0.13, 0.22, 14), brass, 0, 2.26);
  for (let k = 0; k < 3; k++) {
    const a = (k * 2 * Math.PI) / 3;
    const string = addGroup(hung, [0, 2.15, 0], [0, a, 0]);
    add(string, gCyl(0.008, 0.008, 0.57, 4), woodD, 0.1, -0.27, 0, false).rotation.z = 0.36;
  }
  add(hung, gCyl(0.24, 0.16, 0.08, 16), iron, 0, 1.62);
}

/** Builds the things around the stall: crates, a cool box, a barrel with a live fish, a bucket. */
function addSurroundings(site: Group) {
  const { blue, cream, water } = materials();
  const { wood, woodD, iron } = mats();
  for (const [y, turn] of [
    [0.25, 0.08],
    [0.76, -0.14],
  ] as const) {
    const crate = addGroup(site, [-3.35, y, -1.25], [0, turn, 0]);
    add(crate, gBox(0.8, 0.48, 0.6), wood);
    for (const dy of [-0.17, 0.17]) add(crate, gBox(0.84, 0.09, 0.64), woodD, 0, dy, 0, false);
  }
  const cool = addGroup(site, [-1.75, 0, -1.3]);
  add(cool, gBox(0.95, 0.5, 0.6), cream, 0, 0.25);
  add(cool, gBox(1.01, 0.12, 0.66), blue, 0, 0.56);
  vizBarrel(site, 1.55, -0.95);
  add(site, gCyl(0.27, 0.27, 0.02, 16), water, 1.55, 0.76, -0.95, false);
  satPeixe(site, 1.55, 0.78, -0.95, pondFishColour(4), 0.7, 0.8);
  add(site, gCyl(0.22, 0.17, 0.34, 14), iron, 1.15, 0.17, -0.1);
  add(site, gCyl(0.19, 0.19, 0.02, 14), water, 1.15, 0.34, -0.1, false);
}
