import { Group, type Material, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gBox } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { darker, smooth } from '../../engine/models/palette';

/** How damaged a piece looks, from 0 (undamaged) to 4 (broken, only stumps are left). */
export type Wear = 0 | 1 | 2 | 3 | 4;
export const BROKEN_WEAR = 4;

/** Approximate distance between two posts, in metres. */
const POST_DISTANCE = 1.35;
/** How much darker each state of wear is than an undamaged piece, as a share. */
const WEAR_DARKENING = [0, 0.14, 0.3, 0.45, 0.45];

/** Thickness of the posts by tier, in metres. */
const POST_THICKNESS = [0, 0.18, 0.25, 0.5, 0.62];

const COPPER_COLOUR = 0xc8743a;

/** Returns a function that creates materials, darkened according to the wear. */
const wearMaterials = (wear: Wear) => (color: number, extra?: Parameters<typeof smooth>[1]) =>
  smooth(darker(color, 1 - (WEAR_DARKENING[wear] ?? 0)), extra);

interface PiecePlan {
  long: number;
  wear: Wear;
  /** positions of the posts along the piece */
  posts: number[];
  /** seeded random generator, so that equal pieces look equal */
  rnd: () => number;
  /**
   * extra thickness of the posts in metres, so that they don't flicker where a neighbour's post stands in the same
   * place
   */
  over: number;
  /** end without a post, or 0 */
  bare: -1 | 0 | 1;
}

/** How a piece looks, apart from its tier. */
interface PieceLooks {
  wear?: Wear;
  /** true for every second piece of a row */
  odd?: boolean;
  /** end along x that borders on an opening; its post is moved inward, to leave the opening free */
  free?: -1 | 0 | 1;
  /** true if that end needs no post, because a gate's pillar stands there */
  bare?: boolean;
  long?: number;
}

/** Builds a piece of the farm's fence, along x. */
export const fencePieceModel = (
  tier: number,
  { wear = 0, odd = false, free = 0, bare = false, long: length = 2.675 }: PieceLooks = {},
) =>
  blRig(`cerca ${tier} ${wear} ${odd} ${free} ${bare} ${length.toFixed(2)}`, () => {
    const n = Math.max(1, Math.round(length / POST_DISTANCE));
    const group = new Group();
    const posts = Array.from({ length: n + 1 }, (_, k) => (k / n - 0.5) * length);
    if (free) posts[free > 0 ? n : 0] = free * (length / 2 - (POST_THICKNESS[tier] ?? 0) / 2);
    const plan: PiecePlan = {
      long: length,
      wear,
      posts,
      rnd: mulberry32(tier * 100 + (odd ? 7 : 0)),
      over: odd ? (tier < 3 ? 0.012 : 0.07) : 0,
      bare: bare ? free : 0,
    };
    if (tier < 3) buildWoodenFence(group, tier, plan);
    else buildWall(group, tier, plan);
    return group;
  });

// --- wood ---

/**
 * Wooden tiers: thickness, height and colour of the posts; height, thickness and colour of the rails; heights at which
 * the rails are.
 */
const WOODEN_TIERS = {
  1: { post: [0.18, 1.05, 0x7a4a26], rail: [0.14, 0.06, 0xa06a3c], at: [0.42, 0.8] },
  2: { post: [0.25, 1.3, 0x5e3a20], rail: [0.17, 0.08, 0x8a5a33], at: [0.36, 0.71, 1.06] },
} as const;

function buildWoodenFence(
  group: Group,
  tier: number,
  { long: length, wear, posts, rnd: random, over }: PiecePlan,
) {
  const { post, rail, at } = WOODEN_TIERS[tier === 1 ? 1 : 2];
  const tone = wearMaterials(wear);
  const [thick, postHeight] = post;
  const bark = tone(post[2]);
  const cut = tone(0xc08a52);
  const planks = [tone(rail[2]), tone(darker(rail[2], 0.9)), tone(darker(rail[2], 1.1))];
  const copper = tone(COPPER_COLOUR, { metalness: 0.35, roughness: 0.45 });

  const stand = (x: number, height: number, lean: number) => {
    const part = addGroup(group, [x, 0, 0], [0, 0, lean]);
    const w = thick + over;
    add(part, gBox(w, height, w), bark, 0, height / 2);
    if (height < postHeight) addSplinters(part, cut, w, height);
    else {
      // small pointed cap
      const cap = add(part, gBox(w * 0.74, w * 0.74, w + 0.03), cut, 0, height, 0, false);
      cap.rotation.z = Math.PI / 4;
    }
    if (tier === 2) {
      for (const y of [0.42, 1]) {
        if (y < height) add(part, gBox(w + 0.04, 0.09, w + 0.04), copper, 0, y, 0, false);
      }
    }
  };
  if (wear === BROKEN_WEAR) {
    stand(posts[0] ?? 0, postHeight * 0.62, 0.42);
    stand(posts.at(-1) ?? 0, postHeight * 0.7, -0.34);
    addFallenRails(group, planks, length, rail, random);
    return;
  }
  posts.forEach((x, k) => {
    stand(x, postHeight, wear > 1 && k % 2 ? 0.07 * (wear - 1) : 0);
  });
  for (let k = 0; k + 1 < posts.length; k++) {
    const mid = ((posts[k] ?? 0) + (posts[k + 1] ?? 0)) / 2;
    const span = length / (posts.length - 1);
    at.forEach((y, row) => {
      const plank = planks[(k + row) % planks.length] as Material;
      // rails are nailed to both sides of the posts in turn
      const z = (row % 2 ? 1 : -1) * (thick / 2 - 0.01);
      const top = row === at.length - 1;
      const worn = wear + ((k + row) % 2);
      if (worn > 3 || (wear > 1 && top && (wear > 2 || k === 0)))
        addSnappedRail(group, plank, cut, mid, y, z, span, rail);
      else {
        const sag = [0, 0.02, 0.07, 0.12][worn] ?? 0;
        const part = add(group, gBox(span + 0.06, rail[0], rail[1]), plank, mid, y - sag, z);
        part.rotation.z = (k % 2 ? -1 : 1) * (0.012 + sag) * (1 + 0.5 * random());
      }
    });
  }
}

/** Adds splinters to the broken end of a post or rail. */
function addSplinters(parent: Object3D, mat: Material, w: number, y: number) {
  for (const [x, z, h] of [
    [-0.28, 0.2, 0.16],
    [0.12, -0.22, 0.24],
    [0.3, 0.26, 0.1],
  ] as const) {
    add(parent, gBox(w * 0.36, h, w * 0.4), mat, x * w, y + h / 2 - 0.02, z * w, false);
  }
}

/** Adds a rail that is broken in the middle and hangs from both posts. */
function addSnappedRail(
  group: Group,
  mat: Material,
  cut: Material,
  x: number,
  y: number,
  z: number,
  span: number,
  [high, thick]: readonly [number, number, number],
) {
  for (const side of [-1, 1]) {
    const hung = addGroup(group, [x + (side * span) / 2, y, z], [0, 0, side * 0.5]);
    const partLength = span * (side < 0 ? 0.48 : 0.38);
    add(hung, gBox(partLength, high, thick), mat, (-side * partLength) / 2, 0);
    add(hung, gBox(0.1, high * 0.5, thick * 0.8), cut, -side * (partLength + 0.03), 0.02, 0, false);
  }
}

/** Adds rails lying on the ground. */
function addFallenRails(
  group: Group,
  planks: Material[],
  length: number,
  [high, thick]: readonly [number, number, number],
  random: () => number,
) {
  for (let k = 0; k < 4; k++) {
    const plank = planks[k % planks.length] as Material;
    const partLength = length * (0.28 + 0.16 * random());
    const x = (k / 3 - 0.5) * length * 0.6;
    const z = (k % 2 ? 0.35 : -0.3) + 0.2 * (random() - 0.5);
    const part = add(
      group,
      gBox(partLength, thick, high),
      plank,
      x,
      thick / 2 + 0.02 + 0.04 * (k % 2),
      z,
    );
    part.rotation.set(0, (random() - 0.5) * 1.6, (random() - 0.5) * 0.08);
  }
}

// --- stone ---

/** Stone tiers: thickness and height of the pillars; height and thickness of the wall; colour; number of rows. */
const STONE_TIERS = {
  3: { post: [0.5, 1.05], wall: [0.85, 0.4], tone: 0xa39d90, rows: 3 },
  4: { post: [0.62, 1.55], wall: [1.25, 0.5], tone: 0x8c8a88, rows: 4 },
} as const;

function buildWall(
  group: Group,
  tier: number,
  { long: length, wear, posts, rnd: random, over, bare }: PiecePlan,
) {
  const { post, wall, tone: color, rows } = STONE_TIERS[tier === 3 ? 3 : 4];
  const tone = wearMaterials(wear);
  const stones = [1, 0.9, 1.1].map((k) => tone(darker(color, k), { roughness: 0.95 }));
  const filling = tone(darker(color, 0.62));
  const coping = tone(darker(color, 1.18));
  const iron = tone(0x5a6068, { metalness: 0.45, roughness: 0.45 });
  const stone = () => stones[Math.floor(random() * 3)] as Material;
  const [thick, postHeight] = post;
  const [high, depth] = wall;
  const course = high / rows;

  const pillar = (x: number, height: number, lean: number) => {
    const part = addGroup(group, [x, 0, 0], [0, 0, lean]);
    const w = thick + over;
    const blocks = Math.max(1, Math.round(height / 0.36));
    const h = height / blocks;
    for (let k = 0; k < blocks; k++) {
      const wide = w - 0.05 * random();
      const block = add(part, gBox(wide, h - 0.02, wide), stone(), 0, (k + 0.5) * h);
      block.rotation.y = 0.08 * (random() - 0.5);
    }
    add(part, gBox(w - 0.1, height - 0.02, w - 0.1), filling, 0, height / 2, 0, false);
    if (height < postHeight) return;
    add(part, gBox(w + 0.1, 0.1, w + 0.1), coping, 0, height + 0.04 + over / 4);
    if (tier === 4) {
      add(part, gBox(w - 0.14, 0.1, w - 0.14), coping, 0, height + 0.13 + over / 4, 0, false);
      add(part, gBox(w + 0.05, 0.08, w + 0.05), iron, 0, height * 0.72, 0, false);
    }
  };
  if (wear === BROKEN_WEAR) {
    pillar(posts[0] ?? 0, postHeight * 0.42, 0.16);
    pillar(posts.at(-1) ?? 0, postHeight * 0.5, -0.12);
    addRubble(group, stones, length, depth, random);
    return;
  }
  posts.forEach((x, k) => {
    if (!bare || k !== (bare > 0 ? posts.length - 1 : 0)) pillar(x, postHeight, 0);
  });

  const half = length / 2;
  for (let row = 0; row < rows; row++) {
    const y = (row + 0.5) * course;
    // the upper rows lose stones first
    const gaps = wear > 0 ? (wear + row - rows + 0.6) * 0.4 : 0;
    for (let x = -half + (row % 2 ? 0.1 : 0); x < half - 0.08; ) {
      const partLength = Math.min(half - x, 0.3 + 0.22 * random());
      const gone = random() < gaps;
      const bulge = depth - 0.06 * random();
      const turn = 0.06 * (random() - 0.5) * (1 + wear);
      const mat = stone();
      if (!gone) {
        const part = add(
          group,
          gBox(roundSize(partLength - 0.025), roundSize(course - 0.025), roundSize(bulge)),
          mat,
        );
        part.position.set(x + partLength / 2, y, 0);
        part.rotation.set(0, turn, 0.3 * turn);
      }
      x += partLength;
    }
  }
  // filling between the stones, as high as the wall still is
  const remainingHeight = high - ([0, 0.15, 0.8, 1.6][wear] ?? 1) * course;
  add(
    group,
    gBox(length, roundSize(remainingHeight - 0.05), depth - 0.12),
    filling,
    0,
    (remainingHeight - 0.05) / 2,
    0,
    false,
  );
  if (tier === 4 && wear < 2) {
    for (let k = 0; k + 1 < posts.length; k++) {
      const mid = ((posts[k] ?? 0) + (posts[k + 1] ?? 0)) / 2;
      add(
        group,
        gBox(length / (posts.length - 1) - thick, 0.1, depth + 0.1),
        coping,
        mid,
        high + 0.04,
      );
    }
  }
  if (wear > 1) addRubble(group, stones, length * 0.8, depth, random, wear);
}

const roundSize = (n: number) => Math.round(50 * n) / 50;

/** Adds fallen stones on both sides of the wall. */
function addRubble(
  group: Group,
  stones: Material[],
  length: number,
  depth: number,
  random: () => number,
  n = 9,
) {
  for (let k = 0; k < n; k++) {
    const size = roundSize(0.16 + 0.2 * random());
    const x = (random() - 0.5) * length;
    const z = (k % 2 ? 1 : -1) * (n < 9 ? depth / 2 + 0.1 + 0.25 * random() : 0.5 * random());
    const part = add(
      group,
      gBox(size * 1.3, size, size),
      stones[k % 3] as Material,
      x,
      size * 0.4,
      z,
    );
    part.rotation.set(0.5 * (random() - 0.5), 3 * random(), 0.5 * (random() - 0.5));
  }
}
