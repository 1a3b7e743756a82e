import { Group, type Material, type Mesh } from 'three';
import { add, addGroup } from '../../core/meshes';
import { gBox } from '../../core/shapes';
import { blRig } from '../merge';
import { smooth } from '../palette';
import { type RoomMats, roomMats } from './colours';
import * as cosy from './cosy';
import * as furniture from './furniture';
import { PANE, type PieceKind, roomPlan, WINDOW_Y } from './plan';
import { plaqueModel } from './plaque';
import { stoveModel } from './stove';

/** Height of the room's walls, in metres. */
const HIGH = 3.2;
/** Heights in metres of the wood panels on the walls, and of the low front wall that the camera looks over. */
const PANEL = 0.9;
const LOW = 0.5;
/** Half the width of the doorway, in metres. */
const DOOR = 1.1;
/** Distance in metres from the room's middle to the plaque, to the right. */
export const PLAQUE_X = 0.45;

/** Functions that add each kind of piece. */
const MAKERS: Record<
  Exclude<PieceKind, 'stove' | 'window'>,
  (g: Group, m: RoomMats, level: number) => void
> = { ...furniture, ...cosy };

/** Heights in metres of the pieces that hang. */
const HUNG: Partial<Record<PieceKind, number>> = { jars: 2.62, picture: 1.95, chandelier: 3.3 };

type Size = readonly [hw: number, hd: number];

/** Returns the room at a house level; it extends hw and hd metres from its middle to its walls. */
export const buildRoomModel = (level: number, size: Size) =>
  blRig(`sala ${level}`, () => {
    const group = new Group();
    const m = roomMats();
    const glass = smooth(0xbfd9f2, { emissive: 0xbfd9f2, emissiveIntensity: 1 });
    floor(group, m, size);
    walls(group, m, size);
    front(group, m, size);
    let stove: ReturnType<typeof stoveModel> | undefined;
    for (const { kind, x, z } of roomPlan(level, size)) {
      const at = addGroup(group, [x, HUNG[kind] ?? 0, z]);
      if (kind === 'stove') stove = stoveModel(at, m);
      else if (kind === 'window') windowModel(at, m, glass, level > 3);
      else MAKERS[kind](at, m, level);
    }
    const plaque = plaqueModel(addGroup(group, [PLAQUE_X, 0, -size[1]]), m);
    if (!stove) throw new Error('A room has a stove.');
    return { group, glass, ...stove, arrow: plaque.arrow };
  });

/** Adds a box that belongs to the room itself: it receives shadows, but casts none on the furniture. */
function part(
  g: Group,
  mat: Material,
  [w, h, d]: readonly number[],
  [x, y, z]: readonly number[],
): Mesh {
  const mesh = add(g, gBox(w ?? 1, h ?? 1, d ?? 1), mat, x, y, z, false);
  mesh.receiveShadow = true;
  return mesh;
}

function floor(g: Group, m: RoomMats, [hw, hd]: Size) {
  const tones = [m.floorA, m.floorB, m.floorC, m.floorB];
  part(g, m.gap, [2 * hw, 0.1, 2 * hd + 0.4], [0, -0.07, 0.2]);
  const n = Math.round((2 * hd + 0.4) / 0.4);
  const wide = (2 * hd + 0.4) / n;
  for (let i = 0; i < n; i++) {
    const z = -hd + (i + 0.5) * wide;
    // in each row the boards meet at a different place
    const cut = hw * (0.5 * Math.sin(i * 2.4));
    for (const [a, b, k] of [
      [-hw, cut, 0],
      [cut, hw, 1],
    ] as const) {
      const tone = tones[(i * 3 + k) % 4] ?? m.floorA;
      part(g, tone, [b - a - 0.02, 0.06, wide - 0.025], [(a + b) / 2, -0.03, z]);
    }
  }
}

function walls(g: Group, m: RoomMats, [hw, hd]: Size) {
  const wall = (long: number, x: number, z: number, turn: number) => {
    const w = addGroup(g, [x, 0, z], [0, turn, 0]);
    part(w, m.wall, [long + 0.4, HIGH, 0.2], [0, HIGH / 2, -0.1]);
    const stripes = Math.round(long / 0.8);
    for (let i = 0; i < stripes; i++) {
      const sx = ((i + 0.5) / stripes - 0.5) * long;
      part(w, m.stripe, [0.34, HIGH - PANEL - 0.2, 0.01], [sx, (HIGH + PANEL) / 2, 0.004]);
    }
    part(w, m.panel, [long, PANEL, 0.06], [0, PANEL / 2, 0.02]);
    const boards = Math.round(long / 0.42);
    for (let i = 1; i < boards; i++) {
      part(w, m.panelD, [0.025, PANEL - 0.2, 0.01], [(i / boards - 0.5) * long, PANEL / 2, 0.052]);
    }
    part(w, m.panelD, [long, 0.14, 0.08], [0, 0.07, 0.03]);
    part(w, m.woodL, [long, 0.07, 0.12], [0, PANEL + 0.02, 0.04]);
    part(w, m.beam, [long + 0.4, 0.16, 0.3], [0, HIGH + 0.06, -0.08]);
  };
  wall(2 * hw, 0, -hd, 0);
  wall(2 * hd + 0.4, -hw, 0.2, Math.PI / 2);
  wall(2 * hd + 0.4, hw, 0.2, -Math.PI / 2);

  const side = hw - DOOR;
  for (const s of [1, -1]) {
    const x = s * (DOOR + side / 2);
    part(g, m.panel, [side, LOW, 0.2], [x, LOW / 2, hd + 0.3]);
    part(g, m.woodL, [side + 0.06, 0.08, 0.28], [x, LOW + 0.03, hd + 0.3]);
    part(g, m.beam, [0.2, LOW + 0.3, 0.3], [s * DOOR, (LOW + 0.3) / 2, hd + 0.3]);
    part(g, m.beam, [0.22, HIGH, 0.22], [s * (hw + 0.02), HIGH / 2, -hd - 0.02]);
  }
  part(g, m.panelD, [2 * DOOR, 0.05, 0.3], [0, -0.01, hd + 0.3]);
}

/** Adds the open front as seen from the garden: posts in front of the side walls, a stone foundation and two steps. */
function front(g: Group, m: RoomMats, [hw, hd]: Size) {
  const stones = [m.stoneA, m.stoneB, m.stoneC];
  const foot = hw + 0.34 - DOOR;
  const n = Math.round(foot / 0.62);
  for (const s of [1, -1]) {
    part(g, m.wood, [0.32, HIGH + 0.2, 0.16], [s * (hw + 0.1), HIGH / 2 + 0.04, hd + 0.64]);
    part(g, m.woodL, [0.4, 0.1, 0.24], [s * (hw + 0.1), HIGH + 0.17, hd + 0.64]);
    // the joints between the stones
    part(g, m.gap, [foot, 0.28, 0.3], [s * (DOOR + foot / 2), -0.2, hd + 0.42]);
    for (let i = 0; i < n; i++) {
      const x = DOOR + ((i + 0.5) / n) * foot;
      const tone = stones[(i * 2 + (s > 0 ? 1 : 0)) % 3] ?? m.stoneA;
      part(g, tone, [foot / n - 0.04, 0.3, 0.34], [s * x, -0.19, hd + 0.46 + 0.02 * (i % 2)]);
    }
  }
  part(g, m.stoneB, [2 * DOOR + 0.2, 0.2, 0.62], [0, -0.14, hd + 0.74]);
  part(g, m.stoneA, [2 * DOOR + 0.7, 0.16, 0.6], [0, -0.28, hd + 1.2]);
}

function windowModel(g: Group, m: RoomMats, glass: Material, curtains: boolean) {
  const w = addGroup(g, [0, WINDOW_Y, 0.02]);
  part(w, m.woodL, [1.6, 1.3, 0.06], [0, 0, 0.01]);
  part(w, glass, [...PANE, 0.04], [0, 0, 0.04]);
  part(w, m.woodL, [0.07, 1.1, 0.06], [0, 0, 0.05]);
  part(w, m.woodL, [1.4, 0.07, 0.06], [0, 0.08, 0.05]);
  part(w, m.woodL, [1.8, 0.07, 0.24], [0, -0.68, 0.08]);
  if (!curtains) return;
  part(w, m.woodD, [2.1, 0.05, 0.05], [0, 0.74, 0.14]);
  for (const s of [1, -1]) {
    for (let i = 0; i < 4; i++) {
      part(w, m.curtain, [0.11, 1.5, 0.07], [s * (0.66 + 0.1 * i), -0.02, 0.1 + 0.03 * (i % 2)]);
    }
    part(w, m.gold, [0.42, 0.05, 0.12], [s * 0.81, -0.3, 0.12]);
  }
}
