import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { mulberry32 } from '../engine/core/random';
import { set } from '../engine/core/set';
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

/** A round collider in the valley's coordinates; `r` is its radius. */
export type RoundCollider = Pos & { r: number };

export interface ValleyTree extends Pos {
  /** Kind: 0 broadleaf, 1 pine, 2 flowering. */
  t: 0 | 1 | 2;
  /** Index among the trees of the same kind. */
  i: number;
  /** Scale of the tree's width, and of its height. */
  s: number;
  sy: number;
  ry: number;
  ob: RoundCollider;
  st: 'arvore' | 'toco';
  /** Hit points left; 0 for a tree that hasn't been hit. */
  hp: number;
  /** Seconds for which the tree still sways. */
  sh: number;
  /** Day on which a stump becomes a tree again. */
  volta: number;
  /** Brightness. */
  tint: number;
}

/** Redraws a tree or its stump. Does nothing before the valley is built. */
export const redrawTree = hook((_index: number): void => {});

/** Position of the village's well. */
export const VILLAGE_WELL: Pos = { x: 12, z: 33 };

/** Colliders of the hills beside the tunnel, the houses, the board and the well. */
const buildingColliders = (): RoundCollider[] => [
  { x: -49.5, z: 45.5, r: 7.6 },
  { x: -30.5, z: 45.5, r: 7.6 },
  ...VALE_CASAS.map(({ x, z }) => ({ x, z, r: 2.9 })),
  { ...VALE_PRACA, r: 1.4 },
  { ...VILLAGE_WELL, r: 1.3 },
];

/** A palm on the beach, `h` metres high. It leans towards the sea; `dir` is the angle that `ilhaPalm` expects. */
export interface ValleyPalm extends Pos {
  h: number;
  dir: number;
}

function growPalms(random: () => number): ValleyPalm[] {
  const palms: ValleyPalm[] = [];
  for (let k = 0; k < 34; k++) {
    const angle = 2 * Math.PI * random();
    const out = 0.86 + 0.06 * random();
    const h = 4.6 + 2 * random();
    const { x, z } = outlinePoint(angle, out);
    const free =
      valeEll(x, z, VALE_SERRA) >= 1.3 &&
      valeRioD(x, z) >= 5 &&
      z <= 10 &&
      !valeNoTunel(x, z) &&
      Math.hypot(x - VALE_T.x, z - 46) >= 16;
    if (free) palms.push({ x, z, h, dir: Math.atan2(x, z) });
  }
  return palms;
}

const inNorthWest = (x: number, z: number) => x < -18 && z < -12;
const inWoods = (x: number, z: number) =>
  inNorthWest(x, z) || (x > 34 && z < 2) || (x < -52 && z > 12) || (x > 40 && z > 26 && z < 40);

const isFree = (x: number, z: number) =>
  valeE(x, z) < 0.84 &&
  valeRioD(x, z) > VALE_RIO_W + 2.2 &&
  valeTrilhaD(x, z) > 2.6 &&
  valeEll(x, z, VALE_LAGOA) > 1.35 &&
  valeEll(x, z, VALE_POCO) > 1.35 &&
  valeEll(x, z, VALE_SERRA) > 1.12 &&
  Math.hypot(x - VALE_PRACA.x, z - VALE_PRACA.z) > 17 &&
  !(Math.abs(x - VALE_T.x) < 14 && z > 28) &&
  VALE_PONTES.every((bridge) => Math.hypot(x - bridge.x, z - bridge.z) > 4.5) &&
  valleyVeins.every(([, vx, vz]) => Math.hypot(x - vx, z - vz) > 2.4);

const MAX_TREES = 320;
const MAX_TRIES = 2600;

function growTrees(random: () => number, obs: RoundCollider[]): ValleyTree[] {
  const kinds: ValleyTree[][] = [[], [], []];
  for (let k = 0, grown = 0; k < MAX_TRIES && grown < MAX_TREES; k++) {
    const x = (2 * random() - 1) * VALE_RX;
    const z = (2 * random() - 1) * VALE_RZ;
    if (!isFree(x, z) || (!inWoods(x, z) && random() > 0.12)) continue;
    if (obs.some((o) => Math.hypot(x - o.x, z - o.z) <= o.r + 1.6)) continue;
    const pine = () => (random() < (inNorthWest(x, z) ? 0.7 : 0.3) ? 1 : 0);
    const t = !inNorthWest(x, z) && random() < 0.18 ? 2 : pine();
    const collider = { x, z, r: 0.5 };
    obs.push(collider);
    const s = 0.85 + 0.55 * random();
    const of = kinds[t] as ValleyTree[];
    of.push({
      t,
      i: of.length,
      x,
      z,
      s,
      sy: s,
      ry: 2 * Math.PI * random(),
      ob: collider,
      st: 'arvore',
      hp: 0,
      sh: 0,
      volta: 0,
      tint: 1,
    });
    grown++;
  }
  const trees = kinds.flat();
  for (const tree of trees) {
    tree.sy = tree.s * (0.9 + 0.25 * random());
    tree.tint = 0.92 + 0.16 * random();
  }
  return trees;
}

/** Trees that hid the waterfall or the village, with their new positions. They keep their index. */
const MOVED_TREES = [
  [18, -21, 22.5],
  [42, -8, -20],
  [124, -4.5, 12.5],
] as const;

function moveTrees(trees: readonly ValleyTree[]) {
  for (const [index, x, z] of MOVED_TREES) {
    const tree = trees[index];
    if (tree) set(tree, { x, z, ob: set(tree.ob, { x, z }) });
  }
}

/** Returns all plants and colliders, the colliders in this order: buildings, palms, trees. */
export function growValley() {
  const random = mulberry32(2026);
  const palmas = growPalms(random);
  const obs = [...buildingColliders(), ...palmas.map(({ x, z }) => ({ x, z, r: 0.45 }))];
  const arvores = growTrees(random, obs);
  moveTrees(arvores);
  return { palmas, arvores, obs };
}
