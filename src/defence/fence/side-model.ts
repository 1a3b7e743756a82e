import { Group, type Material, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gBox } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { darker, smooth } from '../../engine/models/palette';

/** How damaged a piece looks, from 0 (undamaged) to 4 (broken, only stumps are left). */
export type Wear = 0 | 1 | 2 | 3 | 4;
export const BROKEN = 4;

/** Approximate distance between two posts, in metres. */
const SPAN = 1.35;
/** How much darker each state of wear is than an undamaged piece, as a share. */
const DARK = [0, 0.14, 0.3, 0.45, 0.45];

/** Thickness of the posts by tier, in metres. */
const THICK = [0, 0.18, 0.25, 0.5, 0.62];

const COPPER = 0xc8743a;

/** Returns a function that creates materials, darkened according to the wear. */
const paint = (wear: Wear) => (color: number, extra?: Parameters<typeof smooth>[1]) =>
  smooth(darker(color, 1 - (DARK[wear] ?? 0)), extra);

interface Plan {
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
interface Looks {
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
  { wear = 0, odd = false, free = 0, bare = false, long = 2.675 }: Looks = {},
) =>
  blRig(`cerca ${tier} ${wear} ${odd} ${free} ${bare} ${long.toFixed(2)}`, () => {
    const n = Math.max(1, Math.round(long / SPAN));
    const group = new Group();
    const posts = Array.from({ length: n + 1 }, (_, k) => (k / n - 0.5) * long);
    if (free) posts[free > 0 ? n : 0] = free * (long / 2 - (THICK[tier] ?? 0) / 2);
    const plan: Plan = {
      long,
      wear,
      posts,
      rnd: mulberry32(tier * 100 + (odd ? 7 : 0)),
      over: odd ? (tier < 3 ? 0.012 : 0.07) : 0,
      bare: bare ? free : 0,
    };
    if (tier < 3) wooden(group, tier, plan);
    else walled(group, tier, plan);
    return group;
  });

// --- wood ---

/**
 * Wooden tiers: thickness, height and colour of the posts; height, thickness and colour of the rails; heights at which
 * the rails are.
 */
const WOOD = {
  1: { post: [0.18, 1.05, 0x7a4a26], rail: [0.14, 0.06, 0xa06a3c], at: [0.42, 0.8] },
  2: { post: [0.25, 1.3, 0x5e3a20], rail: [0.17, 0.08, 0x8a5a33], at: [0.36, 0.71, 1.06] },
} as const;

function wooden(group: Group, tier: number, { long, wear, posts, rnd, over }: Plan) {
  const { post, rail, at } = WOOD[tier === 1 ? 1 : 2];
  const tone = paint(wear);
  const [thick, tall] = post;
  const bark = tone(post[2]);
  const cut = tone(0xc08a52);
  const planks = [tone(rail[2]), tone(darker(rail[2], 0.9)), tone(darker(rail[2], 1.1))];
  const copper = tone(COPPER, { metalness: 0.35, roughness: 0.45 });

  const stand = (x: number, height: number, lean: number) => {
    const one = addGroup(group, [x, 0, 0], [0, 0, lean]);
    const w = thick + over;
    add(one, gBox(w, height, w), bark, 0, height / 2);
    if (height < tall) splinters(one, cut, w, height);
    else {
      // small pointed cap
      const cap = add(one, gBox(w * 0.74, w * 0.74, w + 0.03), cut, 0, height, 0, false);
      cap.rotation.z = Math.PI / 4;
    }
    if (tier === 2) {
      for (const y of [0.42, 1]) {
        if (y < height) add(one, gBox(w + 0.04, 0.09, w + 0.04), copper, 0, y, 0, false);
      }
    }
  };
  if (wear === BROKEN) {
    stand(posts[0] ?? 0, tall * 0.62, 0.42);
    stand(posts.at(-1) ?? 0, tall * 0.7, -0.34);
    lying(group, planks, long, rail, rnd);
    return;
  }
  posts.forEach((x, k) => {
    stand(x, tall, wear > 1 && k % 2 ? 0.07 * (wear - 1) : 0);
  });
  for (let k = 0; k + 1 < posts.length; k++) {
    const mid = ((posts[k] ?? 0) + (posts[k + 1] ?? 0)) / 2;
    const span = long / (posts.length - 1);
    at.forEach((y, row) => {
      const plank = planks[(k + row) % planks.length] as Material;
      // rails are nailed to both sides of the posts in turn
      const z = (row % 2 ? 1 : -1) * (thick / 2 - 0.01);
      const top = row === at.length - 1;
      const worn = wear + ((k + row) % 2);
      if (worn > 3 || (wear > 1 && top && (wear > 2 || k === 0)))
        snapped(group, plank, cut, mid, y, z, span, rail);
      else {
        const sag = [0, 0.02, 0.07, 0.12][worn] ?? 0;
        const one = add(group, gBox(span + 0.06, rail[0], rail[1]), plank, mid, y - sag, z);
        one.rotation.z = (k % 2 ? -1 : 1) * (0.012 + sag) * (1 + 0.5 * rnd());
      }
    });
  }
}

/** Adds splinters to the broken end of a post or rail. */
function splinters(on: Object3D, mat: Material, w: number, y: number) {
  for (const [x, z, h] of [
    [-0.28, 0.2, 0.16],
    [0.12, -0.22, 0.24],
    [0.3, 0.26, 0.1],
  ] as const) {
    add(on, gBox(w * 0.36, h, w * 0.4), mat, x * w, y + h / 2 - 0.02, z * w, false);
  }
}

/** Adds a rail that is broken in the middle and hangs from both posts. */
function snapped(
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
    const part = span * (side < 0 ? 0.48 : 0.38);
    add(hung, gBox(part, high, thick), mat, (-side * part) / 2, 0);
    add(hung, gBox(0.1, high * 0.5, thick * 0.8), cut, -side * (part + 0.03), 0.02, 0, false);
  }
}

/** Adds rails lying on the ground. */
function lying(
  group: Group,
  planks: Material[],
  long: number,
  [high, thick]: readonly [number, number, number],
  rnd: () => number,
) {
  for (let k = 0; k < 4; k++) {
    const plank = planks[k % planks.length] as Material;
    const part = long * (0.28 + 0.16 * rnd());
    const x = (k / 3 - 0.5) * long * 0.6;
    const z = (k % 2 ? 0.35 : -0.3) + 0.2 * (rnd() - 0.5);
    const one = add(group, gBox(part, thick, high), plank, x, thick / 2 + 0.02 + 0.04 * (k % 2), z);
    one.rotation.set(0, (rnd() - 0.5) * 1.6, (rnd() - 0.5) * 0.08);
  }
}

// --- stone ---

/** Stone tiers: thickness and height of the pillars; height and thickness of the wall; colour; number of rows. */
const STONE = {
  3: { post: [0.5, 1.05], wall: [0.85, 0.4], tone: 0xa39d90, rows: 3 },
  4: { post: [0.62, 1.55], wall: [1.25, 0.5], tone: 0x8c8a88, rows: 4 },
} as const;

function walled(group: Group, tier: number, { long, wear, posts, rnd, over, bare }: Plan) {
  const { post, wall, tone: color, rows } = STONE[tier === 3 ? 3 : 4];
  const tone = paint(wear);
  const stones = [1, 0.9, 1.1].map((k) => tone(darker(color, k), { roughness: 0.95 }));
  const joint = tone(darker(color, 0.62));
  const coping = tone(darker(color, 1.18));
  const iron = tone(0x5a6068, { metalness: 0.45, roughness: 0.45 });
  const stone = () => stones[Math.floor(rnd() * 3)] as Material;
  const [thick, tall] = post;
  const [high, deep] = wall;
  const course = high / rows;

  const pillar = (x: number, height: number, lean: number) => {
    const one = addGroup(group, [x, 0, 0], [0, 0, lean]);
    const w = thick + over;
    const blocks = Math.max(1, Math.round(height / 0.36));
    const h = height / blocks;
    for (let k = 0; k < blocks; k++) {
      const wide = w - 0.05 * rnd();
      const block = add(one, gBox(wide, h - 0.02, wide), stone(), 0, (k + 0.5) * h);
      block.rotation.y = 0.08 * (rnd() - 0.5);
    }
    add(one, gBox(w - 0.1, height - 0.02, w - 0.1), joint, 0, height / 2, 0, false);
    if (height < tall) return;
    add(one, gBox(w + 0.1, 0.1, w + 0.1), coping, 0, height + 0.04 + over / 4);
    if (tier === 4) {
      add(one, gBox(w - 0.14, 0.1, w - 0.14), coping, 0, height + 0.13 + over / 4, 0, false);
      add(one, gBox(w + 0.05, 0.08, w + 0.05), iron, 0, height * 0.72, 0, false);
    }
  };
  if (wear === BROKEN) {
    pillar(posts[0] ?? 0, tall * 0.42, 0.16);
    pillar(posts.at(-1) ?? 0, tall * 0.5, -0.12);
    rubble(group, stones, long, deep, rnd);
    return;
  }
  posts.forEach((x, k) => {
    if (!bare || k !== (bare > 0 ? posts.length - 1 : 0)) pillar(x, tall, 0);
  });

  const half = long / 2;
  for (let row = 0; row < rows; row++) {
    const y = (row + 0.5) * course;
    // the upper rows lose stones first
    const gaps = wear > 0 ? (wear + row - rows + 0.6) * 0.4 : 0;
    for (let x = -half + (row % 2 ? 0.1 : 0); x < half - 0.08; ) {
      const part = Math.min(half - x, 0.3 + 0.22 * rnd());
      const gone = rnd() < gaps;
      const bulge = deep - 0.06 * rnd();
      const turn = 0.06 * (rnd() - 0.5) * (1 + wear);
      const mat = stone();
      if (!gone) {
        const one = add(group, gBox(round(part - 0.025), round(course - 0.025), round(bulge)), mat);
        one.position.set(x + part / 2, y, 0);
        one.rotation.set(0, turn, 0.3 * turn);
      }
      x += part;
    }
  }
  // filling between the stones, as high as the wall still is
  const left = high - ([0, 0.15, 0.8, 1.6][wear] ?? 1) * course;
  add(group, gBox(long, round(left - 0.05), deep - 0.12), joint, 0, (left - 0.05) / 2, 0, false);
  if (tier === 4 && wear < 2) {
    for (let k = 0; k + 1 < posts.length; k++) {
      const mid = ((posts[k] ?? 0) + (posts[k + 1] ?? 0)) / 2;
      add(
        group,
        gBox(long / (posts.length - 1) - thick, 0.1, deep + 0.1),
        coping,
        mid,
        high + 0.04,
      );
    }
  }
  if (wear > 1) rubble(group, stones, long * 0.8, deep, rnd, wear);
}

const round = (n: number) => Math.round(50 * n) / 50;

/** Adds fallen stones on both sides of the wall. */
function rubble(
  group: Group,
  stones: Material[],
  long: number,
  deep: number,
  rnd: () => number,
  n = 9,
) {
  for (let k = 0; k < n; k++) {
    const size = round(0.16 + 0.2 * rnd());
    const x = (rnd() - 0.5) * long;
    const z = (k % 2 ? 1 : -1) * (n < 9 ? deep / 2 + 0.1 + 0.25 * rnd() : 0.5 * rnd());
    const one = add(
      group,
      gBox(size * 1.3, size, size),
      stones[k % 3] as Material,
      x,
      size * 0.4,
      z,
    );
    one.rotation.set(0.5 * (rnd() - 0.5), 3 * rnd(), 0.5 * (rnd() - 0.5));
  }
}
