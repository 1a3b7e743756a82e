import { Group } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats, sharedMaterials } from '../../engine/models/palette';
import { addSack } from '../../engine/models/props';
import { vizBarrel } from '../neighbours/homestead';
import { portoBoat } from '../scenery/boats';
import { addPennants } from './flags';

/** Barrels on the quay, as [x, z]. */
export const BARRELS = [
  [-9, 2],
  [-7.2, 3.3],
  [6.6, 2.2],
  [-3.4, 6.6],
  [3.6, 7.2],
] as const;

/** Crates on the quay: x, z and rotation. */
export const CRATES = [
  [-4, 4.4, 0.12],
  [4.6, 5, -0.18],
] as const;

const quayMaterials = sharedMaterials({
  lightWood: [0x9a6a3c],
  oldPlank: [0x8a5e36],
  plankGap: [0x5a3d26],
  brownWood: [0x6b4a2c],
  iron: [0x2f3238],
  net: [0x8fa58c],
  cork: [0xe0b060],
  red: [0xd2493f],
  white: [0xf6f0e2],
  stone: [0x9a9284],
  ice: [0xdff2fa],
  fish: [0x7f9fb8, { roughness: 0.4 }],
});

/** Adds the pier on which the player lands. */
function addPier(group: Group): void {
  const { lightWood, oldPlank, plankGap, brownWood, iron } = quayMaterials();
  add(group, gBox(4.8, 0.16, 16.4), plankGap, 0, -0.09, 16.2);
  for (let i = 0; i < 23; i++) {
    const board = add(
      group,
      gBox(4.8, 0.1, 0.55),
      i % 4 === 1 ? oldPlank : lightWood,
      0,
      0,
      10.66 + 0.607 * i,
    );
    board.receiveShadow = true;
  }
  for (let i = 0; i < 6; i++) {
    for (const side of [-1, 1]) {
      const x = 2.42 * side;
      const z = 10.9 + 2.6 * i;
      add(group, gCyl(0.17, 0.2, 2.6, 8), brownWood, x, -0.75, z);
      const rope = add(group, torusGeometry(0.2, 0.035, 12), mats().sack, x, 0.3, z, false);
      rope.rotation.x = Math.PI / 2;
    }
  }
  for (const z of [11, 17, 23]) {
    add(group, gCyl(0.13, 0.16, 0.36, 12), iron, 2.05, 0.22, z);
    add(group, gCyl(0.2, 0.2, 0.09, 12), iron, 2.05, 0.42, z);
  }
}

/** Adds a crate with iron corners, optionally with a sack on top. */
function addCrate(group: Group, x: number, z: number, yaw: number, hasSack: boolean): void {
  const { plank, darkWood, brown } = mats();
  const iron = stdMat(0x4a4640);
  const crate = addGroup(group, [x, 0, z], [0, yaw, 0]);
  add(crate, gBox(1.4, 0.8, 1), plank, 0, 0.4, 0).receiveShadow = true;
  add(crate, gBox(1.48, 0.07, 1.08), stdMat(0xb98a52), 0, 0.83, 0).receiveShadow = true;
  for (const side of [-1, 1]) {
    for (const y of [0.2, 0.58])
      add(crate, gBox(1.44, 0.1, 0.04), darkWood, 0, y, 0.51 * side, false);
    for (const depthSign of [-1, 1]) {
      add(crate, gBox(0.1, 0.82, 0.1), iron, 0.68 * side, 0.41, 0.48 * depthSign, false);
    }
  }
  if (!hasSack) return;
  const sackGroup = addGroup(crate, [0.1, 0.86, 0]);
  addSack(sackGroup, mats().sack, brown, 0, 0, 0.3);
}

/** Adds a rack with drying nets, and buoys beside it. */
function addNets(group: Group, x: number, z: number): void {
  const { darkWood } = mats();
  const { net, cork, red, white } = quayMaterials();
  const rack = addGroup(group, [x, 0, z]);
  for (const side of [-1, 1]) add(rack, gCyl(0.06, 0.08, 1.7, 7), darkWood, 1.5 * side, 0.85, 0);
  add(rack, gCyl(0.05, 0.05, 3.3, 6), darkWood, 0, 1.6, 0).rotation.z = Math.PI / 2;
  // single cords, because from above a plane would look like a sail
  for (let i = 0; i < 15; i++) {
    const cord = add(rack, gBox(0.03, 1.35, 0.03), net, 0.2 * (i - 7), 0.92, 0.12, false);
    cord.rotation.set(-0.16, 0, i % 2 ? 0.1 : -0.1);
  }
  for (let i = 0; i < 6; i++) {
    add(rack, gBox(2.9, 0.03, 0.03), net, 0, 0.36 + 0.22 * i, 0.22 - 0.035 * i, false);
  }
  for (let i = 0; i < 7; i++) add(rack, gIco(0.08, 1), cork, 0.45 * (i - 3), 0.26, 0.26, false);
  for (const [buoyX, buoyZ, material] of [
    [-1.9, 0.5, red],
    [-1.5, 0.8, white],
    [1.85, 0.5, red],
  ] as const) {
    add(rack, gIco(0.22, 1), material, buoyX, 0.2, buoyZ);
    add(
      rack,
      gCyl(0.225, 0.225, 0.06, 12),
      material === red ? white : red,
      buoyX,
      0.2,
      buoyZ,
      false,
    );
  }
}

/** Colliders of what `buildQuay` adds, except `BARRELS` and `CRATES`: x, z and radius. */
export const QUAY_COLLIDERS = [
  // on the quay: drying nets, the anchor, two benches, lobster pots
  [-9.2, 8.9, 0.7],
  [-10.7, 8.9, 0.6],
  [-7.7, 8.9, 0.6],
  [9.8, 4.6, 1],
  [12.6, 8.5, 0.9],
  [19, 8.5, 0.9],
  [24.6, 7.6, 0.9],
  // behind the houses: two benches, drying nets, two barrels
  [-9, -30, 0.9],
  [9, -30, 0.9],
  [-17, -30.3, 0.7],
  [-18.5, -30.3, 0.6],
  [-15.5, -30.3, 0.6],
  [17.4, -30, 0.8],
] as const;

/** Adds an old anchor on a stone, as a memorial. */
function addAnchor(group: Group, x: number, z: number): void {
  const { stone, iron, lightWood } = quayMaterials();
  const pedestal = addGroup(group, [x, 0, z], [0, 0.25, 0]);
  add(pedestal, gCyl(0.95, 1.05, 0.3, 8), stone, 0, 0.15, 0).receiveShadow = true;
  add(pedestal, gCyl(0.62, 0.72, 0.35, 8), stone, 0, 0.45, 0).receiveShadow = true;
  const anchor = addGroup(pedestal, [0, 0.62, 0], [0, 0, 0.12]);
  add(anchor, gCyl(0.08, 0.1, 1.75, 8), iron, 0, 0.95, 0);
  add(anchor, torusGeometry(0.2, 0.05, 16), iron, 0, 1.98, 0);
  add(anchor, gBox(1.1, 0.12, 0.12), lightWood, 0, 1.55, 0);
  const arms = add(anchor, torusGeometry(0.72, 0.09, 20, Math.PI), iron, 0, 0.78, 0);
  arms.rotation.z = Math.PI;
  for (const side of [-1, 1]) {
    const fluke = add(anchor, gCone(0.17, 0.36, 4), iron, 0.72 * side, 0.86, 0);
    fluke.rotation.z = -0.25 * side;
  }
}

/** Adds a bench that faces south. */
function addBench(group: Group, x: number, z: number): void {
  const { lightWood, iron } = quayMaterials();
  const bench = addGroup(group, [x, 0, z]);
  for (const dz of [-0.16, 0.04, 0.24]) add(bench, gBox(1.7, 0.06, 0.16), lightWood, 0, 0.46, dz);
  for (const y of [0.68, 0.88]) add(bench, gBox(1.7, 0.14, 0.06), lightWood, 0, y, -0.3);
  for (const side of [-1, 1]) {
    add(bench, gBox(0.08, 0.46, 0.5), iron, 0.72 * side, 0.23, 0.02);
    add(bench, gBox(0.07, 0.6, 0.07), iron, 0.72 * side, 0.7, -0.32);
  }
}

/** Adds lobster pots and a box of fish on ice. */
function addLobsterPotsAndFish(group: Group, x: number, z: number): void {
  const { net, brownWood, lightWood, ice, fish } = quayMaterials();
  for (const [dx, y, yaw] of [
    [-0.55, 0, 0.1],
    [0.5, 0, -0.15],
    [0, 0.52, 0.3],
  ] as const) {
    const lobsterPot = addGroup(group, [x + dx, y, z - 0.3], [0, yaw, 0]);
    add(lobsterPot, gBox(0.92, 0.06, 0.6), brownWood, 0, 0.05, 0);
    for (let i = 0; i < 5; i++) {
      const hoop = add(
        lobsterPot,
        torusGeometry(0.27, 0.025, 12, Math.PI),
        brownWood,
        0.21 * (i - 2),
        0.08,
        0,
      );
      hoop.rotation.y = Math.PI / 2;
      hoop.scale.y = 1.5;
    }
    add(lobsterPot, gCyl(0.24, 0.24, 0.84, 10), net, 0, 0.26, 0, false).rotation.z = Math.PI / 2;
  }
  const fishBox = addGroup(group, [x - 0.2, 0, z + 0.7], [0, 0.2, 0]);
  add(fishBox, gBox(0.9, 0.26, 0.55), lightWood, 0, 0.13, 0);
  add(fishBox, gBox(0.8, 0.06, 0.45), ice, 0, 0.26, 0, false);
  for (let i = 0; i < 4; i++) {
    const fishModel = add(
      fishBox,
      gIco(0.13, 1),
      fish,
      0.19 * (i - 1.5),
      0.31,
      0.02 * (i % 2),
      false,
    );
    fishModel.scale.set(0.5, 0.4, 1.5);
  }
}

/** Builds everything on quay and pier as one merged model. */
export function buildQuay(): Group {
  const group = new Group();
  addPier(group);
  for (const [x, z] of BARRELS) vizBarrel(group, x, z);
  CRATES.forEach(([x, z, yaw], i) => {
    addCrate(group, x, z, yaw, i === 0);
  });
  for (const x of [16.9, 17.8]) vizBarrel(group, x, -30.1);
  addNets(group, -9.2, 8.9);
  addNets(group, -17, -30.3);
  addAnchor(group, 9.8, 4.6);
  addBench(group, 12.6, 8.5);
  addBench(group, 19, 8.5);
  addBench(group, -9, -30);
  addBench(group, 9, -30);
  addLobsterPotsAndFish(group, 24.6, 7.6);
  addPennants(group);
  return mergeModel(group);
}

/** Position of Tonico's boat. */
export const TONICOS_BOAT_POSITION = { x: 5.3, z: 19.5 };

/** The boats in the harbour: x, z, rotation and size. */
const BOATS = [
  [TONICOS_BOAT_POSITION.x, TONICOS_BOAT_POSITION.z, Math.PI / 2 + 0.05, 1],
  [-5.2, 14.2, 0.12, 0.8],
  [28.6, 13, -Math.PI / 2 + 0.08, 0.86],
  [-17, 13, Math.PI / 2 - 0.1, 0.78],
  [31, 21, 0.7, 1.1],
] as const;

/** Adds the boats. Returns the function that rocks them, which is called every frame. */
export function addBoats(portGroup: Group): (time: number) => void {
  const boats = BOATS.map(([x, z, yaw, size]) => {
    const boat = portoBoat(size);
    boat.position.set(x, -0.12, z);
    boat.rotation.y = yaw;
    portGroup.add(boat);
    return boat;
  });
  return (time) => {
    boats.forEach((boat, i) => {
      boat.position.y = -0.12 + 0.05 * Math.sin(1.5 * time + 2 * i);
      boat.rotation.z = 0.035 * Math.sin(1.2 * time + 1.3 * i);
    });
  };
}
