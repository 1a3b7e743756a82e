import type { Group, Material, Mesh, Object3D } from 'three';
import { add, addGroup, stdMat, type Trio } from '../core/meshes';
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
const WOOD = 0x9a6a42;

/** Creates a paint that glows a little, because walls under wide eaves would look grimy all day. */
const paint = (color: number, roughness = 0.78) => bright(color, 0.2, { roughness });

/** Creates the materials for a house's colours. They must never change, because all houses of a style share them. */
export function houseMats(s: HouseStyle) {
  const wood = smooth(s.wood ?? WOOD, { roughness: 0.85 });
  const frame = paint(s.frame);
  return {
    wall: paint(s.wall, 0.9),
    boards: paint(darker(s.wall, 0.9), 0.9),
    roof: stdMat(s.roof, { roughness: 0.8 }),
    tiles: tileMats(s.roof),
    dark: stdMat(darker(s.roof, 0.7), { roughness: 0.8 }),
    frame,
    shutter: s.shutter === undefined ? null : paint(s.shutter),
    slat: s.shutter === undefined ? null : paint(darker(s.shutter, 0.82)),
    door: paint(s.door),
    panel: paint(darker(s.door, 0.82)),
    wood,
    gap: smooth(darker(s.wood ?? WOOD, 0.7), { roughness: 0.85 }),
    post: s.wood === undefined ? frame : wood,
    stone: stdMat(0xa49d90, { roughness: 0.95 }),
    stoneD: stdMat(0x8d867a, { roughness: 0.95 }),
    siding: s.siding,
  };
}
export type HouseMats = ReturnType<typeof houseMats>;

/**
 * How a piece takes part in shadows: `body` casts and receives them, `flat` only receives them, and `trim` does
 * neither, so that it stays crisp under the eaves.
 */
type Role = 'body' | 'flat' | 'trim';

/** Adds a box of w × h × d metres with its middle at (x, y, z). */
export function box(
  into: Object3D,
  mat: Material,
  [w, h, d]: Trio,
  [x, y, z]: Trio,
  role: Role = 'body',
): Mesh {
  const mesh = add(into, gBox(w, h, d), mat, x, y, z, role === 'body');
  mesh.receiveShadow = role !== 'trim';
  return mesh;
}

/** Adds a group whose +z axis points to one side of the house: 0 front, 1 east, 2 back, 3 west. */
export const facing = (into: Object3D, side: number, x = 0, z = 0) =>
  addGroup(into, [x, 0, z], [0, (side * Math.PI) / 2, 0]);

/** Adds the walls of a storey around (0, z), from height y up. */
export function storey(
  g: Object3D,
  m: HouseMats,
  { w, h, d, y = 0, z = 0 }: { w: number; h: number; d: number; y?: number; z?: number },
): void {
  box(g, m.wall, [w, h, d], [0, y + h / 2, z]);
  // each board is a box through the whole house, so that it shows on two or four sides
  if (m.siding === 'h') {
    for (let b = 0.55; b < h - 0.1; b += 0.32) {
      box(g, m.boards, [w + 0.02, 0.025, d + 0.02], [0, y + b, z], 'flat');
    }
    return;
  }
  const rows = (length: number, put: (at: number) => void) => {
    const n = Math.floor((length - 0.3) / 0.9);
    for (let i = -n; i <= n; i++) put(i * 0.45);
  };
  rows(w, (x) => box(g, m.boards, [0.05, h, d + 0.03], [x, y + h / 2, z], 'flat'));
  rows(d, (dz) => box(g, m.boards, [w + 0.03, h, 0.05], [0, y + h / 2, z + dz], 'flat'));
}

/** Adds the stone foundation, with single stones that stick out, and the posts at the house's corners. */
export function cornersAndStones(
  g: Object3D,
  m: HouseMats,
  { w, h, d, z = 0 }: { w: number; h: number; d: number; z?: number },
): void {
  box(g, m.stone, [w + 0.14, 0.3, d + 0.14], [0, 0.15, z]);
  for (const side of [0, 1, 2, 3]) {
    const [long, deep] = side % 2 ? [d, w] : [w, d];
    const wall = facing(g, side, 0, z);
    const n = Math.floor(long / 0.62);
    for (let i = 0; i < n; i++) {
      const x = ((i + 0.5) / n - 0.5) * long;
      const up = i % 2 ? 0.2 : 0.1;
      box(wall, m.stoneD, [0.3 + 0.06 * (i % 3), 0.11, 0.06], [x, up, deep / 2 + 0.06], 'flat');
    }
  }
  for (const x of [-w / 2, w / 2]) {
    for (const dz of [-d / 2, d / 2]) {
      box(g, m.frame, [0.14, h - 0.3, 0.14], [x, h / 2 + 0.15, z + dz]);
    }
  }
}

/** Adds a gable roof on walls that end at height y: `span` runs along z, `len` along x, h is the ridge's height. */
export function gable(
  g: Object3D,
  m: HouseMats,
  { span, len, h, y, z = 0 }: { span: number; len: number; h: number; y: number; z?: number },
): void {
  const top = addGroup(g, [0, y, z]);
  prismRoof(top, span, len, h, m.roof, h / 3).receiveShadow = true;
  // at both ends: a frame of painted boards, and the wall inside it
  prismRoof(top, span * 0.9, len + 0.03, h * 0.9, m.frame, h * 0.3 + 0.02).castShadow = false;
  prismRoof(top, span * 0.78, len + 0.05, h * 0.78, m.wall, h * 0.26 + 0.02).castShadow = false;
  const ridge = add(top, gCyl(0.08, 0.08, len + 0.12, 8), m.dark, 0, h, 0);
  ridge.rotation.z = Math.PI / 2;

  for (const side of [1, 3]) roundWindow(facing(top, side), m, 0.14 * h, h * 0.36, len / 2 + 0.03);

  tileGable(top, span, len, h, m.tiles);
  for (const side of [0, 2]) {
    box(facing(top, side), m.frame, [len, 0.1, 0.07], [0, 0, span / 2 - 0.02], 'trim');
  }
}

function roundWindow(end: Group, m: HouseMats, r: number, y: number, z: number) {
  const rim = add(end, gCyl(r + 0.06, r + 0.06, 0.06, 20), m.frame, 0, y, z, false);
  const glass = add(end, gCyl(r, r, 0.08, 20), houseGlow, 0, y, z, false);
  rim.rotation.x = glass.rotation.x = Math.PI / 2;
  box(end, m.frame, [0.035, 2 * r, 0.02], [0, y, z + 0.04], 'trim');
  box(end, m.frame, [2 * r, 0.035, 0.02], [0, y, z + 0.04], 'trim');
}

/** Adds a window that faces +z, with its middle at (x, y, z) and its glass w × h metres large. */
export function houseWindow(
  wall: Object3D,
  m: HouseMats,
  [x, y, z]: Trio,
  [w, h]: Pair,
  { flowers = false, shutters = true } = {},
): void {
  const g = addGroup(wall, [x, y, z]);
  box(g, m.frame, [w + 0.16, h + 0.16, 0.08], [0, 0, 0.02], 'trim');
  box(g, houseGlow, [w, h, 0.04], [0, 0, 0.05], 'trim');
  box(g, m.frame, [0.04, h, 0.03], [0, 0, 0.07], 'trim');
  box(g, m.frame, [w, 0.04, 0.03], [0, 0.06 * h, 0.07], 'trim');
  box(g, m.frame, [w + 0.26, 0.06, 0.16], [0, -h / 2 - 0.1, 0.06], 'trim');
  if (m.shutter && m.slat && shutters) {
    const sw = 0.44 * w;
    for (const side of [-1, 1]) {
      const sx = side * (w / 2 + 0.08 + sw / 2);
      box(g, m.shutter, [sw, h + 0.12, 0.05], [sx, 0, 0.03], 'trim');
      for (let i = 0; i < 5; i++) {
        const sy = ((i + 0.5) / 5 - 0.5) * h;
        box(g, m.slat, [sw * 0.72, 0.035, 0.03], [sx, sy, 0.055], 'trim');
      }
    }
  }
  if (flowers) flowerBox(g, w + 0.2, -h / 2 - 0.2, m);
}

function flowerBox(g: Object3D, w: number, y: number, m: HouseMats) {
  const { leaf, red, pink, orange } = mats();
  box(g, m.wood, [w, 0.15, 0.2], [0, y, 0.16]);
  [red, pink, orange, red].forEach((bloom, i) => {
    const x = ((i + 0.5) / 4 - 0.5) * (w - 0.04);
    add(g, gIco(0.1, 1), leaf, x, y + 0.11, 0.16, false);
    add(g, gIco(0.055, 0), bloom, x + 0.02, y + 0.2, 0.2, false);
    add(g, gIco(0.04, 0), bloom, x - 0.05, y + 0.14, 0.25, false);
  });
}

/** Adds the door, standing on (x, y, z). Its pieces are marked, so that pointing at any of them selects the door. */
export function houseDoor(wall: Object3D, m: HouseMats, [x, y, z]: Trio, [w, h]: Pair): void {
  const g = addGroup(wall, [x, y + h / 2, z]);
  box(g, m.frame, [w + 0.14, h + 0.07, 0.12], [0, 0.035, 0.04], 'flat');
  box(g, m.door, [w, h, 0.08], [0, 0, 0.08], 'flat');
  box(g, m.panel, [w * 0.68, h * 0.3, 0.03], [0, -h * 0.25, 0.12], 'flat');
  box(g, m.panel, [w * 0.68, h * 0.4, 0.03], [0, h * 0.2, 0.12], 'flat');
  add(g, gIco(0.05, 1), mats().gold, w * 0.4, -0.04, 0.15, false);
  for (const piece of g.children) piece.userData.door = true;
}

/** Adds a wall lantern, which lights up together with the windows. */
export function wallLamp(wall: Object3D, m: HouseMats, [x, y, z]: Trio): void {
  box(wall, m.dark, [0.05, 0.05, 0.16], [x, y + 0.17, z + 0.07], 'trim');
  box(wall, houseGlow, [0.12, 0.17, 0.12], [x, y, z + 0.13], 'trim');
  box(wall, m.dark, [0.15, 0.03, 0.15], [x, y - 0.1, z + 0.13], 'trim');
  const cap = add(wall, gCone(0.13, 0.1, 4), m.dark, x, y + 0.13, z + 0.13, false);
  cap.rotation.y = Math.PI / 4;
}

/** Adds a stone chimney h metres high; smoke leaves it at (x, top, z). */
export function chimney(g: Object3D, m: HouseMats, [x, top, z]: Trio, h: number, w = 0.6): void {
  box(g, m.stone, [w, h, w], [x, top - 0.1 - h / 2, z]);
  for (let i = 0; i < 7; i++) {
    const y = top - 0.3 - i * 0.16;
    const off = (i % 2 ? 0.16 : -0.14) * w;
    box(g, m.stoneD, [w * 0.42, 0.1, w + 0.04], [x + off, y, z], 'flat');
    box(g, m.stoneD, [w + 0.04, 0.1, w * 0.42], [x, y - 0.08, z - off], 'flat');
  }
  box(g, m.dark, [w + 0.16, 0.1, w + 0.16], [x, top - 0.05, z]);
}

interface Porch {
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
export const FLOOR = 0.3;

/** Adds a porch with its posts, roof and, if wanted, railings. */
export function porch(g: Object3D, m: HouseMats, p: Porch): void {
  const front = p.z + p.depth;
  box(g, m.wood, [p.w, 0.2, p.depth], [0, FLOOR - 0.1, p.z + p.depth / 2]);
  box(g, m.gap, [p.w - 0.12, 0.1, p.depth - 0.06], [0, 0.05, p.z + p.depth / 2], 'flat');
  for (let x = 0.3 - p.w / 2; x < p.w / 2 - 0.1; x += 0.3) {
    box(g, m.gap, [0.02, 0.01, p.depth - 0.02], [x, FLOOR, p.z + p.depth / 2], 'flat');
  }
  const pz = front - 0.14;
  for (const side of [-1, 1]) {
    const [inner, outer] = p.posts.map((x) => x * side) as [number, number];
    for (const x of [inner, outer]) {
      box(g, m.post, [0.16, p.h - FLOOR, 0.16], [x, (p.h + FLOOR) / 2, pz]);
      box(g, m.post, [0.24, 0.08, 0.24], [x, FLOOR + 0.04, pz], 'flat');
      box(g, m.post, [0.24, 0.08, 0.24], [x, p.h - 0.04, pz], 'flat');
    }
    if (p.rails) {
      railing(g, m, [inner, pz], [outer, pz]);
      railing(g, m, [outer, pz], [outer, p.z]);
    }
  }
  box(g, m.post, [p.w, 0.12, 0.12], [0, p.h + 0.04, pz]);
  const slab = box(
    g,
    m.roof,
    [p.w + 0.3, 0.1, p.depth + 0.3],
    [0, p.h + 0.24, p.z + p.depth / 2 + 0.1],
  );
  slab.rotation.x = 0.16;
  layTiles(addGroup(slab, [0, 0.05, 0]), p.w + 0.32, p.depth + 0.3, m.tiles);
  box(slab, m.frame, [p.w + 0.32, 0.13, 0.05], [0, -0.01, p.depth / 2 + 0.15], 'trim');
}

/** Adds a handrail with balusters between two points (x, z) of the porch. */
function railing(g: Object3D, m: HouseMats, [ax, az]: Pair, [bx, bz]: Pair) {
  const long = Math.hypot(bx - ax, bz - az);
  const run = addGroup(
    g,
    [(ax + bx) / 2, FLOOR, (az + bz) / 2],
    [0, Math.atan2(az - bz, bx - ax), 0],
  );
  box(run, m.post, [long, 0.06, 0.09], [0, 0.85, 0]);
  box(run, m.post, [long, 0.04, 0.06], [0, 0.12, 0], 'flat');
  for (let x = 0.22 - long / 2; x < long / 2 - 0.05; x += 0.22) {
    box(run, m.post, [0.04, 0.75, 0.04], [x, 0.47, 0], 'flat');
  }
}

/** Adds a step in front of the door, from the wall at z outward. */
export function step(
  g: Object3D,
  mat: Material,
  w: number,
  z: number,
  { d = 0.36, h = 0.15 } = {},
): void {
  box(g, mat, [w, h, d], [0, h / 2, z + d / 2]);
}

/** Adds a pot with a round shrub, standing on (x, y, z). */
export function shrubPot(g: Object3D, pot: Material, [x, y, z]: Trio): void {
  add(g, gCyl(0.17, 0.12, 0.3, 10), pot, x, y + 0.15, z);
  add(g, gIco(0.24, 1), mats().leafD, x, y + 0.5, z);
}
