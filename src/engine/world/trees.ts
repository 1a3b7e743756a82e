import type { MeshStandardMaterial } from 'three';
import { clamp, nearest } from '../core/maths';
import { isNear } from '../core/points';
import { noise2 } from '../core/random';
import { patchShader } from '../core/shaders';
import { inClearing } from './clearings';
import { finishInst, type Instances, makeInst, setInst } from './instances';
import { START, WELL, WORLD_R } from './landmarks';
import { revealPlayersBehindLeaves } from './leaves';
import { heightAt, onBeach } from './sea';
import { crownShape, stumpShape, tierShape, trunkShape } from './wild-shapes';

export interface Tree {
  x: number;
  z: number;
  /** height of the ground under it */
  y: number;
  /** size; a normal tree has 1 */
  s: number;
  pine: boolean;
  rot: number;
  stage: 'tree' | 'stump' | 'sapling' | 'gone';
  /** seconds spent in the present stage, as long as another one follows */
  timer: number;
  /** blows of the axe left */
  hp: number;
  /** seconds of wobble left after a blow */
  shake: number;
  /** players can get there; the other trees are scenery on the hills */
  reach: boolean;
  /** index of its trunk, and of its first cone or crown, in the instanced meshes */
  ti: number;
  pi: number;
  /** removed for good, see `clearGround` */
  cleared?: true;
}

/** All trees. Saved games and other players refer to a tree by its index. */
export const trees: Tree[] = [];

export const TREE_HP = { pine: 5, oak: 6 };
/** Number of blows that fell a full-grown tree. */
export const treeHp = (pine: boolean) => (pine ? TREE_HP.pine : TREE_HP.oak);
/** Seconds until a sapling grows where a tree was cut, and until it is a tree. */
export const STUMP_TIME = 100;
export const SAPLING_TIME = 140;

/** Adds a tree if there is room for it. The order of the random numbers decides where all trees stand. */
function tryTree(rnd: () => number, x: number, z: number, s: number): void {
  if (inClearing(x, z, 1.6)) return;
  if (isNear(WELL, x, z, 3.2)) return;
  if (trees.some((t) => isNear(t, x, z, (t.s + s) * 1.1))) return;
  const pine = rnd() < 0.45;
  trees.push({
    x,
    z,
    y: heightAt(x, z),
    s,
    pine,
    rot: 6.28 * rnd(),
    stage: 'tree',
    timer: 0,
    hp: treeHp(pine),
    shake: 0,
    reach: Math.hypot(x, z) < WORLD_R + 1,
    ti: trees.length,
    pi: 0,
  });
}

/**
 * Places the trees with the world's random generator. Every device must get the same ones, so house and well must be
 * where a new farm has them, and no random number may be added or left out.
 */
export function genTrees(rnd: () => number): void {
  for (let i = 0; i < 40 && trees.length < 9; i++) {
    const x = -10 + 20 * rnd();
    const z = -10 + 20 * rnd();
    tryTree(rnd, x, z, 0.8 + 0.4 * rnd());
  }
  for (let i = 0; i < 1400 && trees.length < 330; i++) {
    const a = 6.283 * rnd();
    const d = 13 + 63 * Math.sqrt(rnd());
    const x = d * Math.cos(a);
    const z = d * Math.sin(a);
    const wooded = noise2(0.06 * x + 3, 0.06 * z + 8) >= 0.42;
    if (wooded && !onBeach(x, z, 2)) tryTree(rnd, x, z, 0.9 + 0.7 * rnd());
  }
  for (let i = 0; i < 260; i++) {
    const a = 6.283 * rnd();
    const d = 78 + 40 * rnd();
    tryTree(rnd, d * Math.cos(a), d * Math.sin(a), 1 + 0.9 * rnd());
  }
  // keeps the view from the camera to the first bed clear
  for (const t of trees) {
    if (!t.reach || Math.abs(t.x - START.x - 4) >= 3) continue;
    if (t.z <= START.z + 2 || t.z >= START.z + 8) continue;
    t.cleared = true;
  }
}

/** The instanced meshes that draw all trees. */
export const TI = {} as {
  trunks: Instances;
  stumps: Instances;
  /** three cones for each pine */
  tiers: Instances;
  /** two crowns for each broadleaf tree */
  blobs: Instances;
  /** there are changes that aren't shown yet */
  dirty: boolean;
};

const CONE_COLORS = [0x2f6b3a, 0x356f3c, 0x2a5f37, 0x3c7a44];
const CROWN_COLORS = [0x6aa140, 0x5b9638, 0x78ad48, 0x4f8a34];

export function buildTrees(): void {
  const pines = trees.filter((t) => t.pine).length;
  TI.trunks = makeInst(trunkShape(), 0x6b4a2f, trees.length, true);
  TI.stumps = makeInst(stumpShape(), 0x9a7148, trees.length, true);
  TI.tiers = makeInst(tierShape(), 0x2f6b3a, pines * 3, true);
  TI.blobs = makeInst(crownShape(), 0x5f9a3a, (trees.length - pines) * 2, true);
  TI.tiers.material.onBeforeCompile = revealPlayersBehindLeaves;
  TI.tiers.material.flatShading = false; // smooth shading makes the branches look soft
  shadeCrowns(TI.blobs.material);
  let cones = 0;
  let crowns = 0;
  trees.forEach((t, i) => {
    t.ti = i;
    t.pi = t.pine ? cones : crowns;
    if (t.pine) cones += 3;
    else crowns += 2;
    setTreeVisual(t);
  });
  flushTrees();
}

/** 1 if crowns near the camera are shaded as round clumps of leaves, which costs the GPU some work; otherwise 0. */
export const fineCrowns = { value: 1 };

const CLUMPS_SHADER = `
uniform float fineCrowns;
uniform mat4 modelViewMatrix; // a felled crown turns
varying vec3 vLeaf;
varying float vTurned;

/** How far the leaves stand out there, 0 between two clumps; and where that grows, per crown's radius. */
float clumpAt(vec3 leaf, out vec3 outwards) {
  vec3 at = leaf * 4.2 + 7.0 * vTurned;
  vec3 bend = at.yzx * 1.3;
  vec3 bent = at + 0.8 * sin(bend);
  vec3 wave = sin(bent);
  vec3 high = wave * wave + 0.04;
  float clump = pow(high.x * high.y * high.z, 0.25);
  vec3 steep = 0.5 * clump * wave * cos(bent) / high;
  outwards = 4.2 * (steep + 1.04 * (steep * cos(bend)).zxy);
  return clump;
}`;

const CROWN_SHADER = `
if (fineCrowns > 0.0) {
  float near = smoothstep(36.0, 22.0, length(vViewPosition));
  vec3 round = normalize(vLeaf);
  vec3 outwards;
  float clump = clumpAt(round, outwards);
  vec3 clumped = round - 0.12 * (outwards - round * dot(outwards, round));
  normal = normalize(mix(normal, normalize(mat3(modelViewMatrix) * clumped), 0.92 * near));
  diffuseColor.rgb *= mix(1.0, (0.7 + 0.5 * clump) * (1.0 + 0.22 * round.y), near);
}
`;

/** Gives each crown its own share of the season's colour: in autumn some turn yellow and some red. */
function shadeCrowns(crowns: MeshStandardMaterial) {
  crowns.onBeforeCompile = (shader) => {
    revealPlayersBehindLeaves(shader);
    shader.uniforms.fineCrowns = fineCrowns;
    const varyings = 'varying vec3 vLeaf;\nvarying float vTurned;\n';
    const vertices = patchShader(
      shader.vertexShader,
      '#include <begin_vertex>',
      `#include <begin_vertex>
vLeaf = mat3(instanceMatrix) * position / length(instanceMatrix[0].xyz);
vTurned = 1.15 + 0.75 * sin(1.7 * instanceMatrix[3].x + 2.3 * instanceMatrix[3].z);`,
    );
    shader.vertexShader = varyings + vertices;
    for (const [piece, by] of [
      ['void main() {', `${CLUMPS_SHADER}\nvoid main() {`],
      ['vec4( diffuse, opacity )', 'vec4( pow(diffuse, vec3(vTurned)), opacity )'],
      ['if (frosted', `${CROWN_SHADER}if (frosted`],
    ] as const) {
      shader.fragmentShader = patchShader(shader.fragmentShader, piece, by);
    }
  };
}

/** Visible size of a tree, as a share of its full size. */
export function visibleSize(t: Tree): number {
  // some of the far trees stand on the seabed
  if (t.y < 0 || t.stage === 'stump' || t.stage === 'gone') return 0;
  return t.stage === 'tree' ? 1 : 0.35 + 0.3 * clamp(t.timer / SAPLING_TIME, 0, 1);
}

/** Updates the instances that draw a tree. The change shows after `flushTrees`. */
export function setTreeVisual(t: Tree): void {
  if (t.cleared) {
    t.stage = 'gone';
    t.timer = 0;
  }
  const { x, y, z, rot } = t;
  const S = t.s * visibleSize(t);
  const o = t.shake > 0 ? Math.sin(60 * t.shake) * 0.07 : 0;
  setInst(TI.trunks, t.ti, x + o, y - 0.1, z, S, S * (t.pine ? 1.2 : 1.8), S, rot);
  // the crown swings further than the trunk
  const cx = x + 2 * o;
  if (t.pine) {
    for (let k = 0; k < 3; k++) {
      const r = (1.3 - 0.33 * k) * S;
      const h = 1.5 * (1 - 0.12 * k) * S;
      const cy = y + (0.9 + 0.78 * k) * S;
      setInst(TI.tiers, t.pi + k, cx, cy, z, r, h, r, rot + 0.4 * k, CONE_COLORS[t.ti % 4]);
    }
  } else {
    const color = CROWN_COLORS[t.ti % 4];
    const big = 1.35 * S;
    const small = 0.95 * S;
    const sx = cx + 0.7 * S * Math.cos(rot);
    const sz = z + 0.7 * S * Math.sin(rot);
    setInst(TI.blobs, t.pi, cx, y + 2.5 * S, z, big, 1.15 * S, big, rot, color);
    setInst(TI.blobs, t.pi + 1, sx, y + 2.1 * S, sz, small, 0.85 * S, small, rot + 1, color);
  }
  const cut = t.stage === 'stump' ? t.s : 0;
  setInst(TI.stumps, t.ti, x, y, z, cut, cut && 0.35, cut, rot);
  TI.dirty = true;
}

/** Shows what `setTreeVisual` has changed. */
export function flushTrees(): void {
  if (!TI.dirty) return;
  TI.dirty = false;
  finishInst(TI.trunks);
  finishInst(TI.stumps);
  finishInst(TI.tiers);
  finishInst(TI.blobs);
}

/** Radius of a tree's collider, in metres. */
export function treeRadius(t: Tree): number {
  if (t.stage === 'tree') return 0.32 * t.s + 0.12;
  return t.stage === 'stump' ? 0.3 * t.s : 0.15;
}

/** Returns the nearest tree, stump or sapling that is less than `rad` metres away, or null. */
export const treeAt = (x: number, z: number, rad: number) =>
  nearest(
    trees,
    (t) => (t.stage === 'gone' || !t.reach ? Infinity : Math.hypot(t.x - x, t.z - z)),
    rad,
  );
