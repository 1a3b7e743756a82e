import { Group, type Object3D, PlaneGeometry } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, sharedGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats, sharedMaterials, smooth } from '../../engine/models/palette';
import { signMat } from '../../engine/models/signs';
import { obstacles } from '../../engine/world/colliders';
import { fishStallCircle } from '../../engine/world/roads';
import { vizBarrel } from '../../places/neighbours/homestead';
import { type NeighbourDef, vizAng, vizL2W } from '../../places/neighbours/neighbours';
import { FISH, pondFishKeys } from '../../production/fishing/fish';

// Model of Saturnino's fish stall. In its coordinates, x points to the side and z to the front. He stands at (0, 0.6),
// with the counter on his right.

const materials = sharedMaterials({
  light: [0xa9743f],
  blue: [0x2f8fb8],
  cream: [0xf6f0e2],
  ice: [0xe6f3fa, { roughness: 0.3 }],
  iceCube: [0xc4e2f2, { roughness: 0.15 }],
  water: [0x6fbfe0, { roughness: 0.2 }],
  eye: [0x1c1a18],
});

const COUNTER_POSITION = { x: -2.35, z: 0.35 };
const TRAY_TILT_ANGLE = 0.16;

/** Position, rotation and scale of each fish on the ice: [x, z, turn, scale]. */
const FISH_ON_ICE = [
  [-0.95, 0.22, 0.3, 1],
  [-0.5, -0.18, -0.2, 0.9],
  [-0.05, 0.2, 0.15, 1.15],
  [0.4, -0.2, -0.35, 1],
  [0.85, 0.18, 0.25, 1.25],
  [0.95, -0.24, -0.1, 0.85],
  [-0.9, -0.26, 0.1, 0.8],
] as const;

/** Circles that the player can't walk through: [x, z, radius]. */
const STALL_COLLIDERS: readonly (readonly [number, number, number])[] = [
  ...[0, 1, 2, 3, 4].map((i) => [-3.55 + 0.6 * i, 0.4, 0.62] as const),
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
  colour: number,
  yaw: number,
  size: number,
): Group {
  const fish = addGroup(parent, [x, y, z], [0, yaw, 0], size);
  const skin = smooth(colour, { metalness: 0.25, roughness: 0.4 });
  add(fish, gIco(0.16, 1), skin).scale.set(1.75, 0.42, 0.62);
  const tail = add(fish, gCone(0.1, 0.18, 4), skin, -0.34, 0, 0, false);
  tail.rotation.z = -Math.PI / 2;
  tail.scale.x = 0.3;
  add(fish, gIco(0.022, 1), materials().eye, 0.19, 0.035, 0.045, false);
  return fish;
}

/** Returns the colour of a fish on the stall. The stall shows the kinds of fish that live in the pond, in turn. */
const pondFishColour = (kindIndex: number) =>
  FISH[pondFishKeys().at(kindIndex % pondFishKeys().length) ?? '']?.color ?? 0xc9d3dc;

/** Builds the stall and its colliders. */
export function satBanca(def: NeighbourDef): Group {
  const stall = new Group();
  stall.position.set(def.x, 0, def.z);
  stall.rotation.y = vizAng(def);
  const counter = addGroup(stall, [COUNTER_POSITION.x, 0, COUNTER_POSITION.z]);
  addCounter(counter);
  addRoof(counter);
  addWeighingScale(counter);
  addSurroundings(stall);
  for (const [x, z, radius] of STALL_COLLIDERS) obstacles.push({ ...vizL2W(def, x, z), radius });
  const groundCentre = vizL2W(def, -1.1, -0.1);
  fishStallCircle.set(groundCentre.x, groundCentre.z, 3.3);
  return mergeModel(stall);
}

function addCounter(counter: Group) {
  const { light, ice, iceCube } = materials();
  const { darkWood } = mats();
  add(counter, gBox(2.8, 0.12, 1.1), light, 0, 0.9);
  add(counter, gBox(2.6, 0.5, 0.07), darkWood, 0, 0.6, 0.46);
  for (const x of [-1.25, 1.25])
    for (const z of [-0.42, 0.42]) add(counter, gBox(0.12, 0.86, 0.12), darkWood, x, 0.43, z);
  const tray = addGroup(counter, [0, 1.02, 0], [TRAY_TILT_ANGLE, 0, 0]);
  add(tray, gBox(2.5, 0.16, 0.92), ice);
  for (const z of [-0.49, 0.49]) add(tray, gBox(2.6, 0.2, 0.06), darkWood, 0, 0.01, z);
  for (let i = 0; i < 26; i++) {
    const iceCubeMesh = add(tray, gBox(0.09, 0.07, 0.08), iceCube, 0, 0.1, 0, false);
    // spreads the ice cubes evenly, without visible rows
    iceCubeMesh.position.x = 2.3 * ((i * 0.618) % 1) - 1.15;
    iceCubeMesh.position.z = 0.8 * ((i + 0.5) / 26) - 0.4;
    iceCubeMesh.rotation.set(0.3 * Math.sin(i), 1.7 * i, 0.3 * Math.cos(i));
  }
  for (const [i, [x, z, yaw, size]] of FISH_ON_ICE.entries())
    satPeixe(tray, x, 0.12, z, pondFishColour(i), yaw, size);
}

function addRoof(counter: Group) {
  const { blue, cream } = materials();
  const { darkWood } = mats();
  for (const x of [-1.5, 1.5]) {
    add(counter, gBox(0.12, 2.5, 0.12), darkWood, x, 1.25, -1);
    add(counter, gBox(0.12, 3.05, 0.12), darkWood, x, 1.525, 0.66);
  }
  const awning = addGroup(counter, [0, 2.6, -0.19], [-TRAY_TILT_ANGLE, 0, 0]);
  for (let i = 0; i < 8; i++) {
    const x = 0.425 * (i - 3.5);
    const clothMaterial = i % 2 ? cream : blue;
    add(awning, gBox(0.425, 0.06, 1.86), clothMaterial, x);
    const disc = add(counter, gCyl(0.2, 0.2, 0.04, 16), clothMaterial, x, 2.52, 0.74, false);
    disc.rotation.x = Math.PI / 2;
  }
  const textMaterial = signMat('Peixaria do Saturnino', 460, 72, '#2f6f8f', '#fff6dc');
  const textGeometry = sharedGeometry('satSign', () => new PlaneGeometry(2.94, 0.46));
  const sign = addGroup(counter, [0, 2.82, 0.76]);
  add(sign, gBox(3.05, 0.5, 0.07), darkWood);
  add(sign, textGeometry, textMaterial, 0, 0, 0.04, false);
  add(sign, textGeometry, textMaterial, 0, 0, -0.04, false).rotation.y = Math.PI;
}

/** Builds the scale that hangs from the roof: a rod with a yellow weight, and a pan on three strings. */
function addWeighingScale(counter: Group) {
  const { iron, brass, darkWood } = mats();
  const weighingScale = addGroup(counter, [1.05, 0, 0.2]);
  add(weighingScale, gCyl(0.02, 0.02, 0.3, 6), darkWood, 0, 2.5, 0, false);
  add(weighingScale, gCyl(0.13, 0.13, 0.22, 14), brass, 0, 2.26);
  for (let i = 0; i < 3; i++) {
    const angle = (i * 2 * Math.PI) / 3;
    const panString = addGroup(weighingScale, [0, 2.15, 0], [0, angle, 0]);
    add(panString, gCyl(0.008, 0.008, 0.57, 4), darkWood, 0.1, -0.27, 0, false).rotation.z = 0.36;
  }
  add(weighingScale, gCyl(0.24, 0.16, 0.08, 16), iron, 0, 1.62);
}

/** Builds the things around the stall: crates, a cool box, a barrel with a live fish, a bucket. */
function addSurroundings(stall: Group) {
  const { blue, cream, water } = materials();
  const { wood, darkWood, iron } = mats();
  for (const [y, yaw] of [
    [0.25, 0.08],
    [0.76, -0.14],
  ] as const) {
    const crate = addGroup(stall, [-3.35, y, -1.25], [0, yaw, 0]);
    add(crate, gBox(0.8, 0.48, 0.6), wood);
    for (const dy of [-0.17, 0.17]) add(crate, gBox(0.84, 0.09, 0.64), darkWood, 0, dy, 0, false);
  }
  const coolBox = addGroup(stall, [-1.75, 0, -1.3]);
  add(coolBox, gBox(0.95, 0.5, 0.6), cream, 0, 0.25);
  add(coolBox, gBox(1.01, 0.12, 0.66), blue, 0, 0.56);
  vizBarrel(stall, 1.55, -0.95);
  add(stall, gCyl(0.27, 0.27, 0.02, 16), water, 1.55, 0.76, -0.95, false);
  satPeixe(stall, 1.55, 0.78, -0.95, pondFishColour(4), 0.7, 0.8);
  add(stall, gCyl(0.22, 0.17, 0.34, 14), iron, 1.15, 0.17, -0.1);
  add(stall, gCyl(0.19, 0.19, 0.02, 14), water, 1.15, 0.34, -0.1, false);
}
