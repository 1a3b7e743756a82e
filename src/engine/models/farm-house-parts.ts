import type { Group, Material, Mesh, Object3D } from 'three';
import { add, addGroup, stdMat, type Vec3 } from '../core/meshes';
import { gBox, gCone, gCyl, gIco } from '../core/shapes';
import { houseGlow } from './glow';
import { bright, darker, mats, smooth } from './palette';
import { layTiles, prismRoof, tileGable, tileMats } from './roofs';

/** The colours of one house. */
export interface HouseStyle {
  wall: number;
  roof: number;
  frame: number;
  /** without this colour the windows have no shutters */
  shutter?: number;
  door: number;
  /** colour of floor, steps and porch posts; without it the posts have the frames' colour */
  wood?: number;
  /** direction of the boards on the walls: `h` horizontal, `v` vertical */
  siding: 'h' | 'v';
}

type Pair = readonly [number, number];

/** Colour of the wood in houses whose style has none of its own. */
const DEFAULT_WOOD = 0x9a6a42;

/** Creates a paint that glows a little, because walls under wide eaves would look grimy all day. */
const paintMat = (color: number, roughness = 0.78) => bright(color, 0.2, { roughness });

/** Creates the materials for a house's colours. They must never change, because all houses of a style share them. */
export function houseMats(style: HouseStyle) {
  const wood = smooth(style.wood ?? DEFAULT_WOOD, { roughness: 0.85 });
  const frame = paintMat(style.frame);
  return {
    wall: paintMat(style.wall, 0.9),
    boards: paintMat(darker(style.wall, 0.9), 0.9),
    roof: stdMat(style.roof, { roughness: 0.8 }),
    tiles: tileMats(style.roof),
    dark: stdMat(darker(style.roof, 0.7), { roughness: 0.8 }),
    frame,
    shutter: style.shutter === undefined ? null : paintMat(style.shutter),
    slat: style.shutter === undefined ? null : paintMat(darker(style.shutter, 0.82)),
    door: paintMat(style.door),
    panel: paintMat(darker(style.door, 0.82)),
    wood,
    gap: smooth(darker(style.wood ?? DEFAULT_WOOD, 0.7), { roughness: 0.85 }),
    post: style.wood === undefined ? frame : wood,
    stone: stdMat(0xa49d90, { roughness: 0.95 }),
    stoneD: stdMat(0x8d867a, { roughness: 0.95 }),
    siding: style.siding,
  };
}
export type HouseMats = ReturnType<typeof houseMats>;

/**
 * How a piece takes part in shadows: `body` casts and receives them, `flat` only receives them, and `trim` does
 * neither, so that it stays crisp under the eaves.
 */
type ShadowRole = 'body' | 'flat' | 'trim';

/** Adds a box of w × h × d metres with its middle at (x, y, z). */
export function addBox(
  into: Object3D,
  mat: Material,
  [w, h, d]: Vec3,
  [x, y, z]: Vec3,
  role: ShadowRole = 'body',
): Mesh {
  const mesh = add(into, gBox(w, h, d), mat, x, y, z, role === 'body');
  mesh.receiveShadow = role !== 'trim';
  return mesh;
}

/** Adds a group whose +z axis points to one side of the house: 0 front, 1 east, 2 back, 3 west. */
export const addSideGroup = (into: Object3D, side: number, x = 0, z = 0) =>
  addGroup(into, [x, 0, z], [0, (side * Math.PI) / 2, 0]);

/** Adds the walls of a storey around (0, z), from height y up. */
export function addStorey(
  group: Object3D,
  materials: HouseMats,
  { w, h, d, y = 0, z = 0 }: { w: number; h: number; d: number; y?: number; z?: number },
): void {
  addBox(group, materials.wall, [w, h, d], [0, y + h / 2, z]);
  // each board is a box through the whole house, so that it shows on two or four sides
  if (materials.siding === 'h') {
    for (let boardY = 0.55; boardY < h - 0.1; boardY += 0.32) {
      addBox(group, materials.boards, [w + 0.02, 0.025, d + 0.02], [0, y + boardY, z], 'flat');
    }
    return;
  }
  const placeBoards = (length: number, put: (at: number) => void) => {
    const n = Math.floor((length - 0.3) / 0.9);
    for (let i = -n; i <= n; i++) put(i * 0.45);
  };
  placeBoards(w, (x) =>
    addBox(group, materials.boards, [0.05, h, d + 0.03], [x, y + h / 2, z], 'flat'),
  );
  placeBoards(d, (dz) =>
    addBox(group, materials.boards, [w + 0.03, h, 0.05], [0, y + h / 2, z + dz], 'flat'),
  );
}

/** Adds the stone foundation, with single stones that stick out, and the posts at the house's corners. */
export function addFoundationAndPosts(
  group: Object3D,
  materials: HouseMats,
  { w, h, d, z = 0 }: { w: number; h: number; d: number; z?: number },
): void {
  addBox(group, materials.stone, [w + 0.14, 0.3, d + 0.14], [0, 0.15, z]);
  for (const side of [0, 1, 2, 3]) {
    const [length, depth] = side % 2 ? [d, w] : [w, d];
    const wall = addSideGroup(group, side, 0, z);
    const n = Math.floor(length / 0.62);
    for (let i = 0; i < n; i++) {
      const x = ((i + 0.5) / n - 0.5) * length;
      const up = i % 2 ? 0.2 : 0.1;
      addBox(
        wall,
        materials.stoneD,
        [0.3 + 0.06 * (i % 3), 0.11, 0.06],
        [x, up, depth / 2 + 0.06],
        'flat',
      );
    }
  }
  for (const x of [-w / 2, w / 2]) {
    for (const dz of [-d / 2, d / 2]) {
      addBox(group, materials.frame, [0.14, h - 0.3, 0.14], [x, h / 2 + 0.15, z + dz]);
    }
  }
}

/** Adds a gable roof on walls that end at height y: `span` runs along z, `len` along x, h is the ridge's height. */
export function addGable(
  group: Object3D,
  materials: HouseMats,
  { span, len, h, y, z = 0 }: { span: number; len: number; h: number; y: number; z?: number },
): void {
  const top = addGroup(group, [0, y, z]);
  prismRoof(top, span, len, h, materials.roof, h / 3).receiveShadow = true;
  // at both ends: a frame of painted boards, and the wall inside it
  prismRoof(top, span * 0.9, len + 0.03, h * 0.9, materials.frame, h * 0.3 + 0.02).castShadow =
    false;
  prismRoof(top, span * 0.78, len + 0.05, h * 0.78, materials.wall, h * 0.26 + 0.02).castShadow =
    false;
  const ridge = add(top, gCyl(0.08, 0.08, len + 0.12, 8), materials.dark, 0, h, 0);
  ridge.rotation.z = Math.PI / 2;

  for (const side of [1, 3])
    addRoundWindow(addSideGroup(top, side), materials, 0.14 * h, h * 0.36, len / 2 + 0.03);

  tileGable(top, span, len, h, materials.tiles);
  for (const side of [0, 2]) {
    addBox(
      addSideGroup(top, side),
      materials.frame,
      [len, 0.1, 0.07],
      [0, 0, span / 2 - 0.02],
      'trim',
    );
  }
}

function addRoundWindow(end: Group, materials: HouseMats, r: number, y: number, z: number) {
  const rim = add(end, gCyl(r + 0.06, r + 0.06, 0.06, 20), materials.frame, 0, y, z, false);
  const glass = add(end, gCyl(r, r, 0.08, 20), houseGlow, 0, y, z, false);
  rim.rotation.x = glass.rotation.x = Math.PI / 2;
  addBox(end, materials.frame, [0.035, 2 * r, 0.02], [0, y, z + 0.04], 'trim');
  addBox(end, materials.frame, [2 * r, 0.035, 0.02], [0, y, z + 0.04], 'trim');
}

/** Adds a window that faces +z, with its middle at (x, y, z) and its glass w × h metres large. */
export function houseWindow(
  wall: Object3D,
  materials: HouseMats,
  [x, y, z]: Vec3,
  [w, h]: Pair,
  { flowers = false, shutters = true } = {},
): void {
  const group = addGroup(wall, [x, y, z]);
  addBox(group, materials.frame, [w + 0.16, h + 0.16, 0.08], [0, 0, 0.02], 'trim');
  addBox(group, houseGlow, [w, h, 0.04], [0, 0, 0.05], 'trim');
  addBox(group, materials.frame, [0.04, h, 0.03], [0, 0, 0.07], 'trim');
  addBox(group, materials.frame, [w, 0.04, 0.03], [0, 0.06 * h, 0.07], 'trim');
  addBox(group, materials.frame, [w + 0.26, 0.06, 0.16], [0, -h / 2 - 0.1, 0.06], 'trim');
  if (materials.shutter && materials.slat && shutters) {
    const sw = 0.44 * w;
    for (const side of [-1, 1]) {
      const sx = side * (w / 2 + 0.08 + sw / 2);
      addBox(group, materials.shutter, [sw, h + 0.12, 0.05], [sx, 0, 0.03], 'trim');
      for (let i = 0; i < 5; i++) {
        const sy = ((i + 0.5) / 5 - 0.5) * h;
        addBox(group, materials.slat, [sw * 0.72, 0.035, 0.03], [sx, sy, 0.055], 'trim');
      }
    }
  }
  if (flowers) addFlowerBox(group, w + 0.2, -h / 2 - 0.2, materials);
}

function addFlowerBox(group: Object3D, w: number, y: number, materials: HouseMats) {
  const { leaf, red, pink, orange } = mats();
  addBox(group, materials.wood, [w, 0.15, 0.2], [0, y, 0.16]);
  [red, pink, orange, red].forEach((bloom, i) => {
    const x = ((i + 0.5) / 4 - 0.5) * (w - 0.04);
    add(group, gIco(0.1, 1), leaf, x, y + 0.11, 0.16, false);
    add(group, gIco(0.055, 0), bloom, x + 0.02, y + 0.2, 0.2, false);
    add(group, gIco(0.04, 0), bloom, x - 0.05, y + 0.14, 0.25, false);
  });
}

/** Adds the door, standing on (x, y, z). Its pieces are marked, so that pointing at any of them selects the door. */
export function addHouseDoor(
  wall: Object3D,
  materials: HouseMats,
  [x, y, z]: Vec3,
  [w, h]: Pair,
): void {
  const group = addGroup(wall, [x, y + h / 2, z]);
  addBox(group, materials.frame, [w + 0.14, h + 0.07, 0.12], [0, 0.035, 0.04], 'flat');
  addBox(group, materials.door, [w, h, 0.08], [0, 0, 0.08], 'flat');
  addBox(group, materials.panel, [w * 0.68, h * 0.3, 0.03], [0, -h * 0.25, 0.12], 'flat');
  addBox(group, materials.panel, [w * 0.68, h * 0.4, 0.03], [0, h * 0.2, 0.12], 'flat');
  add(group, gIco(0.05, 1), mats().gold, w * 0.4, -0.04, 0.15, false);
  for (const piece of group.children) piece.userData.door = true;
}

/** Adds a wall lantern, which lights up together with the windows. */
export function addWallLamp(wall: Object3D, materials: HouseMats, [x, y, z]: Vec3): void {
  addBox(wall, materials.dark, [0.05, 0.05, 0.16], [x, y + 0.17, z + 0.07], 'trim');
  addBox(wall, houseGlow, [0.12, 0.17, 0.12], [x, y, z + 0.13], 'trim');
  addBox(wall, materials.dark, [0.15, 0.03, 0.15], [x, y - 0.1, z + 0.13], 'trim');
  const cap = add(wall, gCone(0.13, 0.1, 4), materials.dark, x, y + 0.13, z + 0.13, false);
  cap.rotation.y = Math.PI / 4;
}

/** Adds a stone chimney h metres high; smoke leaves it at (x, top, z). */
export function addChimney(
  group: Object3D,
  materials: HouseMats,
  [x, top, z]: Vec3,
  h: number,
  w = 0.6,
): void {
  addBox(group, materials.stone, [w, h, w], [x, top - 0.1 - h / 2, z]);
  for (let i = 0; i < 7; i++) {
    const y = top - 0.3 - i * 0.16;
    const off = (i % 2 ? 0.16 : -0.14) * w;
    addBox(group, materials.stoneD, [w * 0.42, 0.1, w + 0.04], [x + off, y, z], 'flat');
    addBox(group, materials.stoneD, [w + 0.04, 0.1, w * 0.42], [x, y - 0.08, z - off], 'flat');
  }
  addBox(group, materials.dark, [w + 0.16, 0.1, w + 0.16], [x, top - 0.05, z]);
}

interface PorchOptions {
  w: number;
  /** height of the posts' tops above the ground */
  h: number;
  depth: number;
  /** position of the house wall behind the porch */
  z: number;
  /** distances of the posts from the middle, on both sides */
  posts: readonly [inner: number, outer: number];
  rails: boolean;
}

/** Height of the porch floor in metres; the door stands on it. */
export const PORCH_FLOOR_Y = 0.3;

/** Adds a porch with its posts, roof and, if wanted, railings. */
export function addPorch(group: Object3D, materials: HouseMats, options: PorchOptions): void {
  const front = options.z + options.depth;
  addBox(
    group,
    materials.wood,
    [options.w, 0.2, options.depth],
    [0, PORCH_FLOOR_Y - 0.1, options.z + options.depth / 2],
  );
  addBox(
    group,
    materials.gap,
    [options.w - 0.12, 0.1, options.depth - 0.06],
    [0, 0.05, options.z + options.depth / 2],
    'flat',
  );
  for (let x = 0.3 - options.w / 2; x < options.w / 2 - 0.1; x += 0.3) {
    addBox(
      group,
      materials.gap,
      [0.02, 0.01, options.depth - 0.02],
      [x, PORCH_FLOOR_Y, options.z + options.depth / 2],
      'flat',
    );
  }
  const pz = front - 0.14;
  for (const side of [-1, 1]) {
    const [inner, outer] = options.posts.map((x) => x * side) as [number, number];
    for (const x of [inner, outer]) {
      addBox(
        group,
        materials.post,
        [0.16, options.h - PORCH_FLOOR_Y, 0.16],
        [x, (options.h + PORCH_FLOOR_Y) / 2, pz],
      );
      addBox(group, materials.post, [0.24, 0.08, 0.24], [x, PORCH_FLOOR_Y + 0.04, pz], 'flat');
      addBox(group, materials.post, [0.24, 0.08, 0.24], [x, options.h - 0.04, pz], 'flat');
    }
    if (options.rails) {
      addRailing(group, materials, [inner, pz], [outer, pz]);
      addRailing(group, materials, [outer, pz], [outer, options.z]);
    }
  }
  addBox(group, materials.post, [options.w, 0.12, 0.12], [0, options.h + 0.04, pz]);
  const slab = addBox(
    group,
    materials.roof,
    [options.w + 0.3, 0.1, options.depth + 0.3],
    [0, options.h + 0.24, options.z + options.depth / 2 + 0.1],
  );
  slab.rotation.x = 0.16;
  layTiles(addGroup(slab, [0, 0.05, 0]), options.w + 0.32, options.depth + 0.3, materials.tiles);
  addBox(
    slab,
    materials.frame,
    [options.w + 0.32, 0.13, 0.05],
    [0, -0.01, options.depth / 2 + 0.15],
    'trim',
  );
}

/** Adds a handrail with balusters between two points (x, z) of the porch. */
function addRailing(group: Object3D, materials: HouseMats, [ax, az]: Pair, [bx, bz]: Pair) {
  const length = Math.hypot(bx - ax, bz - az);
  const run = addGroup(
    group,
    [(ax + bx) / 2, PORCH_FLOOR_Y, (az + bz) / 2],
    [0, Math.atan2(az - bz, bx - ax), 0],
  );
  addBox(run, materials.post, [length, 0.06, 0.09], [0, 0.85, 0]);
  addBox(run, materials.post, [length, 0.04, 0.06], [0, 0.12, 0], 'flat');
  for (let x = 0.22 - length / 2; x < length / 2 - 0.05; x += 0.22) {
    addBox(run, materials.post, [0.04, 0.75, 0.04], [x, 0.47, 0], 'flat');
  }
}

/** Adds a step in front of the door, from the wall at z outward. */
export function addStep(
  group: Object3D,
  mat: Material,
  w: number,
  z: number,
  { d = 0.36, h = 0.15 } = {},
): void {
  addBox(group, mat, [w, h, d], [0, h / 2, z + d / 2]);
}

/** Adds a pot with a round shrub, standing on (x, y, z). */
export function addShrubPot(group: Object3D, pot: Material, [x, y, z]: Vec3): void {
  add(group, gCyl(0.17, 0.12, 0.3, 10), pot, x, y + 0.15, z);
  add(group, gIco(0.24, 1), mats().leafD, x, y + 0.5, z);
}
