import { Group, type Object3D } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';
import { prismRoof } from '../../engine/models/roofs';
import { toolMaterials } from '../../engine/models/tools';

/** Position and size of the hut, in metres. */
const HUT = { z: -0.28, width: 2.6, height: 1.5, depth: 1.7 };
const FRONT_Z = HUT.z + HUT.depth / 2;

/** Builds the carpenter's workshop: a hut with a workbench in front, on which the `finishedArrows` lie. */
export function buildCarpModel() {
  const group = new Group();
  addHut(group);
  const bench = addWorkbench(group);
  addSawhorse(group);
  addBoards(group);
  const finishedArrows = addGroup(bench, [0.02, 0.72, 0.06]);
  for (let i = 0; i < 6; i++) addArrow(finishedArrows, i);
  finishedArrows.visible = false;
  return {
    ...mergeModel({ group, finishedArrows }),
    // the hut's collider
    body: { x0: -1.3, x1: 1.3, z0: -1.15, z1: 0.59 },
  };
}

function addHut(group: Group) {
  const { plank, darkWood, wood, white, tile } = mats();
  const { width, height, depth, z: hutZ } = HUT;
  const gapMaterial = stdMat(0x5a3a20);
  const hut = addGroup(group, [0, 0, hutZ]);
  add(hut, gBox(width + 0.06, 0.14, depth + 0.06), stdMat(0x9a948a), 0, 0.07);
  add(hut, gBox(width, height, depth), plank, 0, 0.1 + height / 2);
  for (let i = -5; i <= 5; i++) {
    for (const side of [-1, 1]) {
      add(
        hut,
        gBox(0.022, height - 0.06, 0.02),
        gapMaterial,
        0.235 * i,
        0.1 + height / 2,
        (depth / 2) * side,
        false,
      );
    }
  }
  for (let i = -3; i <= 3; i++) {
    for (const side of [-1, 1]) {
      add(
        hut,
        gBox(0.02, height - 0.06, 0.022),
        gapMaterial,
        (width / 2) * side,
        0.1 + height / 2,
        0.235 * i,
        false,
      );
    }
  }
  for (const x of [-1, 1]) {
    for (const cornerZ of [-1, 1]) {
      add(
        hut,
        gBox(0.13, height + 0.06, 0.13),
        darkWood,
        (width / 2) * x,
        0.12 + height / 2,
        (depth / 2) * cornerZ,
      );
    }
  }
  // boards that close the gables
  prismRoof(hut, depth, width - 0.04, 0.78, wood, height + 0.36);
  for (const side of [-1, 1]) {
    const slope = Math.atan2(0.78, depth / 2);
    const roofHalf = addGroup(hut, [0, height + 0.5, 0.47 * side], [slope * side, 0, 0]);
    add(roofHalf, gBox(width + 0.44, 0.08, 1.26), tile);
    for (const battenZ of [-0.35, 0, 0.35]) {
      add(roofHalf, gBox(width + 0.44, 0.025, 0.05), stdMat(0x9e3827), 0, 0.05, battenZ, false);
    }
    for (const gableSide of [-1, 1]) {
      add(roofHalf, gBox(0.07, 0.12, 1.28), white, (width / 2 + 0.22) * gableSide, 0, 0);
    }
  }
  add(hut, gBox(width + 0.5, 0.09, 0.16), darkWood, 0, height + 0.93, 0);

  const front = addGroup(group, [0, 0, FRONT_Z]);
  add(front, gBox(0.66, 1.2, 0.05), white, -0.35, 0.7, 0.01, false);
  add(front, gBox(0.54, 1.14, 0.07), darkWood, -0.35, 0.67, 0.01);
  for (const y of [0.32, 1.02]) add(front, gBox(0.5, 0.07, 0.03), wood, -0.35, y, 0.05, false);
  add(front, gCyl(0.03, 0.03, 0.05, 8), mats().brass, -0.15, 0.66, 0.06, false).rotation.x =
    Math.PI / 2;
  add(front, gBox(0.62, 0.5, 0.05), white, 0.72, 1.05, 0.01, false);
  add(front, gBox(0.5, 0.38, 0.06), stdMat(0x9fd0e0), 0.72, 1.05, 0.01, false);
  add(front, gBox(0.04, 0.4, 0.07), white, 0.72, 1.05, 0.015, false);
  add(front, gBox(0.5, 0.04, 0.07), white, 0.72, 1.05, 0.015, false);
  addSign(front);
}

/** Adds the sign with a crossed hammer and saw, at the edge of the roof. */
function addSign(front: Object3D) {
  const { wood, darkWood, white } = mats();
  const { iron, steel } = toolMaterials();
  const board = addGroup(front, [-0.35, 1.66, 0.4]);
  add(board, gBox(0.92, 0.46, 0.05), darkWood);
  add(board, gBox(0.84, 0.38, 0.06), white, 0, 0, 0.005, false);
  const hammer = addGroup(board, [-0.19, 0, 0.05], [0, 0, -0.5]);
  add(hammer, gBox(0.045, 0.3, 0.03), wood, 0, -0.02, 0, false);
  add(hammer, gBox(0.17, 0.08, 0.04), iron, 0, 0.12, 0, false);
  const saw = addGroup(board, [0.17, 0, 0.05], [0, 0, 0.5]);
  add(saw, gBox(0.1, 0.24, 0.02), steel, 0, 0.04, 0, false);
  add(saw, gBox(0.12, 0.09, 0.035), wood, 0, -0.12, 0, false);
}

function addWorkbench(group: Group) {
  const { wood, darkWood, plank } = mats();
  const { steel } = toolMaterials();
  const bench = addGroup(group, [0.7, 0, 1]);
  add(bench, gBox(1.1, 0.09, 0.5), stdMat(0xb98a52), 0, 0.64);
  for (const x of [-0.46, 0.46]) {
    for (const z of [-0.17, 0.17]) add(bench, gBox(0.09, 0.62, 0.09), darkWood, x, 0.31, z);
  }
  add(bench, gBox(0.96, 0.06, 0.34), wood, 0, 0.2, 0);
  for (const [x, z, angle] of [
    [-0.02, -0.14, 0.04],
    [0.04, -0.03, -0.05],
  ] as const) {
    add(bench, gBox(0.86, 0.035, 0.09), plank, x, 0.7, z).rotation.y = angle;
  }
  const saw = addGroup(bench, [-0.33, 0.7, 0.15], [0, 0.35, 0]);
  add(saw, gBox(0.32, 0.012, 0.1), steel, 0.08, 0.01, 0);
  add(saw, gBox(0.12, 0.035, 0.12), wood, -0.13, 0.01, 0);
  return bench;
}

function addSawhorse(group: Group) {
  const { darkWood, wood, sack } = mats();
  const sawhorse = addGroup(group, [-0.85, 0, 1.05], [0, 0.12, 0]);
  // sawdust; it receives shadows, so that lamps light it like the grass around it
  add(sawhorse, gCyl(0.55, 0.58, 0.02, 18), stdMat(0xe0bd84), 0, 0.012, 0, false).receiveShadow =
    true;
  for (const x of [-0.27, 0.27]) {
    for (const lean of [-1, 1]) {
      add(sawhorse, gBox(0.07, 0.78, 0.07), darkWood, x, 0.33, 0).rotation.x = 0.62 * lean;
    }
  }
  const log = addGroup(sawhorse, [0.04, 0.52, 0], [0, 0, Math.PI / 2]);
  add(log, gCyl(0.12, 0.13, 0.98, 12), wood);
  for (const endOffset of [-0.492, 0.492])
    add(log, gCyl(0.1, 0.1, 0.012, 12), sack, 0, endOffset, 0, false);
}

/** Adds planks that lean against the right wall. */
function addBoards(group: Group) {
  const { plank, sack } = mats();
  for (let i = 0; i < 4; i++) {
    const board = add(
      group,
      gBox(0.04, 1.35, 0.15),
      i % 2 ? sack : plank,
      1.43,
      0.68,
      0.28 * i - 0.72,
    );
    board.rotation.set(0.03 * (i - 1), 0, 0.13);
  }
}

function addArrow(parent: Object3D, i: number) {
  const { sack, red } = mats();
  const arrow = addGroup(parent, [0, 0, 0.055 * (i - 2.5)], [0, 0.05 * ((i * 2) % 5) - 0.1, 0]);
  add(arrow, gCyl(0.012, 0.012, 0.62, 6), sack, 0, 0, 0).rotation.z = Math.PI / 2;
  add(arrow, gCone(0.026, 0.08, 6), toolMaterials().iron, 0.34, 0, 0).rotation.z = -Math.PI / 2;
  for (const angle of [0, Math.PI / 2]) {
    add(arrow, gBox(0.11, 0.06, 0.008), red, -0.26, 0, 0, false).rotation.x = angle;
  }
}
