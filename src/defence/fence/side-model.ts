import { Group, type Material, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gBox } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { darker, smooth } from '../../engine/models/palette';

/** How damaged a piece of fence looks, from 0 (undamaged) to 4 (broken, only stumps are left). */
export type Wear = 0 | 1 | 2 | 3 | 4;
export const BROKEN_WEAR = 4;

/** Approximate distance between two posts, in metres. */
const POST_DISTANCE = 1.35;
/** How much darker a piece gets with wear: 0 is its own colour, 1 black. */
const WEAR_DARKENING = [0, 0.14, 0.3, 0.45, 0.45];

/** Thickness of the posts by tier, in metres. */
const POST_THICKNESS = [0, 0.18, 0.25, 0.5, 0.62];

const COPPER_COLOUR = 0xc8743a;

/** Returns a function that creates materials, darkened according to the wear. */
const wornMaterialCreator = (wear: Wear) => (color: number, extra?: Parameters<typeof smooth>[1]) =>
  smooth(darker(color, 1 - (WEAR_DARKENING[wear] ?? 0)), extra);

/** Measures of a piece of fence whose model is being built. */
interface PiecePlan {
  length: number;
  wear: Wear;
  /** positions of the posts along the piece */
  postPositions: number[];
  /** seeded random generator, so that equal pieces look equal */
  random: () => number;
  /**
   * extra thickness of the posts in metres, so that they don't flicker where a neighbour's post stands in the same
   * place
   */
  extraPostThickness: number;
  /** end without a post: -1 the one at -x, 1 the one at +x, 0 none */
  endWithoutPost: -1 | 0 | 1;
}

/** How a piece looks, apart from its tier. */
interface PieceModelOptions {
  wear?: Wear;
  /** true for every second piece of a row */
  hasOddPosition?: boolean;
  /** end along x that borders on an opening; its post is moved inward, to leave the opening free */
  endAtOpening?: -1 | 0 | 1;
  /** true if the end at the opening needs no post, because a gate's pillar stands there */
  lacksOpeningPost?: boolean;
  length?: number;
}

/** Builds a piece of the farm's fence, along x. */
export const fencePieceModel = (
  tier: number,
  {
    wear = 0,
    hasOddPosition = false,
    endAtOpening = 0,
    lacksOpeningPost = false,
    length = 2.675,
  }: PieceModelOptions = {},
) =>
  blRig(
    `cerca ${tier} ${wear} ${hasOddPosition} ${endAtOpening} ${lacksOpeningPost} ${length.toFixed(2)}`,
    () => {
      const count = Math.max(1, Math.round(length / POST_DISTANCE));
      const group = new Group();
      const postPositions = Array.from({ length: count + 1 }, (_, i) => (i / count - 0.5) * length);
      if (endAtOpening)
        postPositions[endAtOpening > 0 ? count : 0] =
          endAtOpening * (length / 2 - (POST_THICKNESS[tier] ?? 0) / 2);
      const plan: PiecePlan = {
        length,
        wear,
        postPositions,
        random: mulberry32(tier * 100 + (hasOddPosition ? 7 : 0)),
        extraPostThickness: hasOddPosition ? (tier < 3 ? 0.012 : 0.07) : 0,
        endWithoutPost: lacksOpeningPost ? endAtOpening : 0,
      };
      if (tier < 3) buildWoodenFence(group, tier, plan);
      else buildWall(group, tier, plan);
      return group;
    },
  );

// --- wood ---

/**
 * Measures (in metres) and colours of the wooden fences, by tier. `post`: thickness, height, colour. `rail`: height,
 * thickness, colour. `railHeights`: how high above the ground each rail is.
 */
const WOODEN_TIERS = {
  1: { post: [0.18, 1.05, 0x7a4a26], rail: [0.14, 0.06, 0xa06a3c], railHeights: [0.42, 0.8] },
  2: { post: [0.25, 1.3, 0x5e3a20], rail: [0.17, 0.08, 0x8a5a33], railHeights: [0.36, 0.71, 1.06] },
} as const;

function buildWoodenFence(
  group: Group,
  tier: number,
  { length, wear, postPositions, random, extraPostThickness }: PiecePlan,
) {
  const { post, rail, railHeights } = WOODEN_TIERS[tier === 1 ? 1 : 2];
  const createMaterial = wornMaterialCreator(wear);
  const [thickness, postHeight] = post;
  const barkMaterial = createMaterial(post[2]);
  const cutWoodMaterial = createMaterial(0xc08a52);
  const plankMaterials = [
    createMaterial(rail[2]),
    createMaterial(darker(rail[2], 0.9)),
    createMaterial(darker(rail[2], 1.1)),
  ];
  const copper = createMaterial(COPPER_COLOUR, { metalness: 0.35, roughness: 0.45 });

  const addPost = (x: number, height: number, lean: number) => {
    const part = addGroup(group, [x, 0, 0], [0, 0, lean]);
    const width = thickness + extraPostThickness;
    add(part, gBox(width, height, width), barkMaterial, 0, height / 2);
    if (height < postHeight) addSplinters(part, cutWoodMaterial, width, height);
    else {
      // small pointed cap
      const cap = add(
        part,
        gBox(width * 0.74, width * 0.74, width + 0.03),
        cutWoodMaterial,
        0,
        height,
        0,
        false,
      );
      cap.rotation.z = Math.PI / 4;
    }
    if (tier === 2) {
      for (const y of [0.42, 1]) {
        if (y < height) add(part, gBox(width + 0.04, 0.09, width + 0.04), copper, 0, y, 0, false);
      }
    }
  };
  if (wear === BROKEN_WEAR) {
    addPost(postPositions[0] ?? 0, postHeight * 0.62, 0.42);
    addPost(postPositions.at(-1) ?? 0, postHeight * 0.7, -0.34);
    addFallenRails(group, plankMaterials, length, rail, random);
    return;
  }
  postPositions.forEach((x, i) => {
    addPost(x, postHeight, wear > 1 && i % 2 ? 0.07 * (wear - 1) : 0);
  });
  for (let i = 0; i + 1 < postPositions.length; i++) {
    const middleX = ((postPositions[i] ?? 0) + (postPositions[i + 1] ?? 0)) / 2;
    const span = length / (postPositions.length - 1);
    railHeights.forEach((y, row) => {
      const plankMaterial = plankMaterials[(i + row) % plankMaterials.length] as Material;
      // rails are nailed to both sides of the posts in turn
      const z = (row % 2 ? 1 : -1) * (thickness / 2 - 0.01);
      const isTopRail = row === railHeights.length - 1;
      const railWear = wear + ((i + row) % 2);
      if (railWear > 3 || (wear > 1 && isTopRail && (wear > 2 || i === 0)))
        addSnappedRail(group, plankMaterial, cutWoodMaterial, middleX, y, z, span, rail);
      else {
        const sag = [0, 0.02, 0.07, 0.12][railWear] ?? 0;
        // `rail` begins with the height and the thickness of a rail
        const part = add(
          group,
          gBox(span + 0.06, rail[0], rail[1]),
          plankMaterial,
          middleX,
          y - sag,
          z,
        );
        part.rotation.z = (i % 2 ? -1 : 1) * (0.012 + sag) * (1 + 0.5 * random());
      }
    });
  }
}

/** Adds splinters to the broken end of a post or rail. */
function addSplinters(parent: Object3D, material: Material, width: number, y: number) {
  for (const [x, z, height] of [
    [-0.28, 0.2, 0.16],
    [0.12, -0.22, 0.24],
    [0.3, 0.26, 0.1],
  ] as const) {
    add(
      parent,
      gBox(width * 0.36, height, width * 0.4),
      material,
      x * width,
      y + height / 2 - 0.02,
      z * width,
      false,
    );
  }
}

/** Adds a rail that is broken in the middle and hangs from both posts. */
function addSnappedRail(
  group: Group,
  material: Material,
  cutWoodMaterial: Material,
  x: number,
  y: number,
  z: number,
  span: number,
  [height, thickness]: readonly [number, number, number],
) {
  for (const side of [-1, 1]) {
    const halfRail = addGroup(group, [x + (side * span) / 2, y, z], [0, 0, side * 0.5]);
    const railLength = span * (side < 0 ? 0.48 : 0.38);
    add(halfRail, gBox(railLength, height, thickness), material, (-side * railLength) / 2, 0);
    add(
      halfRail,
      gBox(0.1, height * 0.5, thickness * 0.8),
      cutWoodMaterial,
      -side * (railLength + 0.03),
      0.02,
      0,
      false,
    );
  }
}

/** Adds the rails of a broken piece, which lie on the ground. */
function addFallenRails(
  group: Group,
  plankMaterials: Material[],
  length: number,
  [height, thickness]: readonly [number, number, number],
  random: () => number,
) {
  for (let i = 0; i < 4; i++) {
    const plankMaterial = plankMaterials[i % plankMaterials.length] as Material;
    const railLength = length * (0.28 + 0.16 * random());
    const x = (i / 3 - 0.5) * length * 0.6;
    const z = (i % 2 ? 0.35 : -0.3) + 0.2 * (random() - 0.5);
    const part = add(
      group,
      gBox(railLength, thickness, height),
      plankMaterial,
      x,
      thickness / 2 + 0.02 + 0.04 * (i % 2),
      z,
    );
    part.rotation.set(0, (random() - 0.5) * 1.6, (random() - 0.5) * 0.08);
  }
}

// --- stone ---

/** Stone tiers: thickness and height of the pillars; height and thickness of the wall; colour; number of rows. */
const STONE_TIERS = {
  3: { post: [0.5, 1.05], wall: [0.85, 0.4], colour: 0xa39d90, rowCount: 3 },
  4: { post: [0.62, 1.55], wall: [1.25, 0.5], colour: 0x8c8a88, rowCount: 4 },
} as const;

function buildWall(
  group: Group,
  tier: number,
  { length, wear, postPositions, random, extraPostThickness, endWithoutPost }: PiecePlan,
) {
  const { post, wall, colour: color, rowCount } = STONE_TIERS[tier === 3 ? 3 : 4];
  const createMaterial = wornMaterialCreator(wear);
  const stoneMaterials = [1, 0.9, 1.1].map((brightness) =>
    createMaterial(darker(color, brightness), { roughness: 0.95 }),
  );
  const fillingMaterial = createMaterial(darker(color, 0.62));
  const copingMaterial = createMaterial(darker(color, 1.18));
  const iron = createMaterial(0x5a6068, { metalness: 0.45, roughness: 0.45 });
  const randomStoneMaterial = () => stoneMaterials[Math.floor(random() * 3)] as Material;
  const [thickness, postHeight] = post;
  const [wallHeight, depth] = wall;
  const rowHeight = wallHeight / rowCount;

  const addPillar = (x: number, height: number, lean: number) => {
    const part = addGroup(group, [x, 0, 0], [0, 0, lean]);
    const width = thickness + extraPostThickness;
    const blockCount = Math.max(1, Math.round(height / 0.36));
    const blockHeight = height / blockCount;
    for (let i = 0; i < blockCount; i++) {
      const blockWidth = width - 0.05 * random();
      const stoneBlock = add(
        part,
        gBox(blockWidth, blockHeight - 0.02, blockWidth),
        randomStoneMaterial(),
        0,
        (i + 0.5) * blockHeight,
      );
      stoneBlock.rotation.y = 0.08 * (random() - 0.5);
    }
    add(
      part,
      gBox(width - 0.1, height - 0.02, width - 0.1),
      fillingMaterial,
      0,
      height / 2,
      0,
      false,
    );
    if (height < postHeight) return;
    add(
      part,
      gBox(width + 0.1, 0.1, width + 0.1),
      copingMaterial,
      0,
      height + 0.04 + extraPostThickness / 4,
    );
    if (tier === 4) {
      add(
        part,
        gBox(width - 0.14, 0.1, width - 0.14),
        copingMaterial,
        0,
        height + 0.13 + extraPostThickness / 4,
        0,
        false,
      );
      add(part, gBox(width + 0.05, 0.08, width + 0.05), iron, 0, height * 0.72, 0, false);
    }
  };
  if (wear === BROKEN_WEAR) {
    addPillar(postPositions[0] ?? 0, postHeight * 0.42, 0.16);
    addPillar(postPositions.at(-1) ?? 0, postHeight * 0.5, -0.12);
    addRubble(group, stoneMaterials, length, depth, random);
    return;
  }
  postPositions.forEach((x, i) => {
    if (!endWithoutPost || i !== (endWithoutPost > 0 ? postPositions.length - 1 : 0))
      addPillar(x, postHeight, 0);
  });

  const halfLength = length / 2;
  for (let row = 0; row < rowCount; row++) {
    const y = (row + 0.5) * rowHeight;
    // the upper rows lose stones first
    const gapChance = wear > 0 ? (wear + row - rowCount + 0.6) * 0.4 : 0;
    for (let x = -halfLength + (row % 2 ? 0.1 : 0); x < halfLength - 0.08; ) {
      const stoneLength = Math.min(halfLength - x, 0.3 + 0.22 * random());
      const isMissing = random() < gapChance;
      const stoneDepth = depth - 0.06 * random();
      const stoneAngle = 0.06 * (random() - 0.5) * (1 + wear);
      const material = randomStoneMaterial();
      if (!isMissing) {
        const part = add(
          group,
          gBox(roundSize(stoneLength - 0.025), roundSize(rowHeight - 0.025), roundSize(stoneDepth)),
          material,
        );
        part.position.set(x + stoneLength / 2, y, 0);
        part.rotation.set(0, stoneAngle, 0.3 * stoneAngle);
      }
      x += stoneLength;
    }
  }
  // fills the gaps between the stones, up to the height that is left of a damaged wall
  const remainingHeight = wallHeight - ([0, 0.15, 0.8, 1.6][wear] ?? 1) * rowHeight;
  add(
    group,
    gBox(length, roundSize(remainingHeight - 0.05), depth - 0.12),
    fillingMaterial,
    0,
    (remainingHeight - 0.05) / 2,
    0,
    false,
  );
  if (tier === 4 && wear < 2) {
    for (let i = 0; i + 1 < postPositions.length; i++) {
      const middleX = ((postPositions[i] ?? 0) + (postPositions[i + 1] ?? 0)) / 2;
      add(
        group,
        gBox(length / (postPositions.length - 1) - thickness, 0.1, depth + 0.1),
        copingMaterial,
        middleX,
        wallHeight + 0.04,
      );
    }
  }
  if (wear > 1) addRubble(group, stoneMaterials, length * 0.8, depth, random, wear);
}

/** Rounds a length in metres to a multiple of 2 cm, so that stones of almost the same size can share a shape. */
const roundSize = (length: number) => Math.round(50 * length) / 50;

/** Adds fallen stones on both sides of the wall. */
function addRubble(
  group: Group,
  stoneMaterials: Material[],
  length: number,
  depth: number,
  random: () => number,
  stoneCount = 9,
) {
  for (let i = 0; i < stoneCount; i++) {
    const size = roundSize(0.16 + 0.2 * random());
    const x = (random() - 0.5) * length;
    const z =
      (i % 2 ? 1 : -1) * (stoneCount < 9 ? depth / 2 + 0.1 + 0.25 * random() : 0.5 * random());
    const part = add(
      group,
      gBox(size * 1.3, size, size),
      stoneMaterials[i % 3] as Material,
      x,
      size * 0.4,
      z,
    );
    part.rotation.set(0.5 * (random() - 0.5), 3 * random(), 0.5 * (random() - 0.5));
  }
}
