import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { mulberry32 } from '../engine/core/random';
import { setFields } from '../engine/core/set';
import {
  outlinePoint,
  VALE_CASAS,
  VALE_LAGOA,
  VALE_POCO,
  VALE_PONTES,
  VALE_PRACA,
  VALE_RIO_W,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  VALE_T,
  valeE,
  valeEll,
  valeNoTunel,
  valeRioD,
  valeTrilhaD,
} from './shape';
import { valleyVeins } from './veins';

// Positions of the valley's trees, palms and round colliders. They must be the same on every device, because saved
// games and messages identify a tree by its index. So never change the number or order of the random generator's calls.

/** A round collider, in the valley's coordinates. */
export type RoundCollider = Pos & { radius: number };

export interface ValleyTree extends Pos {
  /** Kind: 0 broadleaf, 1 pine, 2 flowering. */
  treeKind: 0 | 1 | 2;
  /** Index among the trees of the same kind. */
  indexInKind: number;
  widthScale: number;
  heightScale: number;
  yaw: number;
  collider: RoundCollider;
  state: 'arvore' | 'toco';
  /** Hit points left after the first blow. Before it, this is 0. */
  hp: number;
  /** Seconds for which the tree still sways. */
  swayTime: number;
  /** Day on which a stump becomes a tree again. */
  regrowthDay: number;
  /** Factor for the brightness of the tree's colours. */
  brightness: number;
}

/** Redraws a tree or its stump. Does nothing before the valley is built. */
export const redrawTree = hook((_index: number): void => {});

/** Position of the village's well. */
export const VILLAGE_WELL: Pos = { x: 12, z: 33 };

/** Colliders of the hills beside the tunnel, the houses, the board and the well. */
const hillAndBuildingColliders = (): RoundCollider[] => [
  { x: -49.5, z: 45.5, radius: 7.6 },
  { x: -30.5, z: 45.5, radius: 7.6 },
  ...VALE_CASAS.map(({ x, z }) => ({ x, z, radius: 2.9 })),
  { ...VALE_PRACA, radius: 1.4 },
  { ...VILLAGE_WELL, radius: 1.3 },
];

/** A palm on the beach. Its trunk curves towards `leanDirection`, in radians: 0 is south, π/2 is east. */
export interface ValleyPalm extends Pos {
  height: number;
  leanDirection: number;
}

function createPalms(random: () => number): ValleyPalm[] {
  const palms: ValleyPalm[] = [];
  for (let i = 0; i < 34; i++) {
    const angle = 2 * Math.PI * random();
    const outlineScale = 0.86 + 0.06 * random();
    const height = 4.6 + 2 * random();
    const { x, z } = outlinePoint(angle, outlineScale);
    const isSpotFree =
      valeEll(x, z, VALE_SERRA) >= 1.3 &&
      valeRioD(x, z) >= 5 &&
      z <= 10 &&
      !valeNoTunel(x, z) &&
      Math.hypot(x - VALE_T.x, z - 46) >= 16;
    if (isSpotFree) palms.push({ x, z, height, leanDirection: Math.atan2(x, z) });
  }
  return palms;
}

const isInNorthWest = (x: number, z: number) => x < -18 && z < -12;
const isInWoods = (x: number, z: number) =>
  isInNorthWest(x, z) || (x > 34 && z < 2) || (x < -52 && z > 12) || (x > 40 && z > 26 && z < 40);

const isFreeGround = (x: number, z: number) =>
  valeE(x, z) < 0.84 &&
  valeRioD(x, z) > VALE_RIO_W + 2.2 &&
  valeTrilhaD(x, z) > 2.6 &&
  valeEll(x, z, VALE_LAGOA) > 1.35 &&
  valeEll(x, z, VALE_POCO) > 1.35 &&
  valeEll(x, z, VALE_SERRA) > 1.12 &&
  Math.hypot(x - VALE_PRACA.x, z - VALE_PRACA.z) > 17 &&
  !(Math.abs(x - VALE_T.x) < 14 && z > 28) &&
  VALE_PONTES.every((bridge) => Math.hypot(x - bridge.x, z - bridge.z) > 4.5) &&
  valleyVeins.every(([, veinX, veinZ]) => Math.hypot(x - veinX, z - veinZ) > 2.4);

const MAX_TREES = 320;
/** Maximum number of random positions that are tried for the trees. */
const MAX_TREE_ATTEMPTS = 2600;

function createTrees(random: () => number, colliders: RoundCollider[]): ValleyTree[] {
  const treesByKind: ValleyTree[][] = [[], [], []];
  for (
    let attempt = 0, treeCount = 0;
    attempt < MAX_TREE_ATTEMPTS && treeCount < MAX_TREES;
    attempt++
  ) {
    const x = (2 * random() - 1) * VALE_RX;
    const z = (2 * random() - 1) * VALE_RZ;
    if (!isFreeGround(x, z) || (!isInWoods(x, z) && random() > 0.12)) continue;
    if (colliders.some((other) => Math.hypot(x - other.x, z - other.z) <= other.radius + 1.6))
      continue;
    const choosePineOrBroadleaf = () => (random() < (isInNorthWest(x, z) ? 0.7 : 0.3) ? 1 : 0);
    const treeKind = !isInNorthWest(x, z) && random() < 0.18 ? 2 : choosePineOrBroadleaf();
    const collider = { x, z, radius: 0.5 };
    colliders.push(collider);
    const widthScale = 0.85 + 0.55 * random();
    const sameKind = treesByKind[treeKind] as ValleyTree[];
    sameKind.push({
      treeKind,
      indexInKind: sameKind.length,
      x,
      z,
      widthScale,
      heightScale: widthScale,
      yaw: 2 * Math.PI * random(),
      collider,
      state: 'arvore',
      hp: 0,
      swayTime: 0,
      regrowthDay: 0,
      brightness: 1,
    });
    treeCount++;
  }
  const trees = treesByKind.flat();
  for (const tree of trees) {
    tree.heightScale = tree.widthScale * (0.9 + 0.25 * random());
    tree.brightness = 0.92 + 0.16 * random();
  }
  return trees;
}

/** Trees that hid the waterfall or the village, with their new positions. They keep their index. */
const MOVED_TREES = [
  [18, -21, 22.5],
  [42, -4.5, -18],
  [56, -16, 2],
  [124, -4.5, 12.5],
] as const;

function moveTrees(trees: readonly ValleyTree[]) {
  for (const [index, x, z] of MOVED_TREES) {
    const tree = trees[index];
    if (tree) setFields(tree, { x, z, collider: setFields(tree.collider, { x, z }) });
  }
}

/** Creates the valley's palms, trees and round colliders. The fixed seed gives the same result on every device. */
export function createPlantsAndColliders() {
  const random = mulberry32(2026);
  const palms = createPalms(random);
  const colliders = [
    ...hillAndBuildingColliders(),
    ...palms.map(({ x, z }) => ({ x, z, radius: 0.45 })),
  ];
  const trees = createTrees(random, colliders);
  moveTrees(trees);
  return { palms, trees, colliders };
}
