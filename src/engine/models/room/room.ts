import { Group, type Material, type Mesh } from 'three';
import { add, addGroup } from '../../core/meshes';
import { gBox } from '../../core/shapes';
import { blRig } from '../merge';
import { smooth } from '../palette';
import { type RoomMats, roomMats } from './colours';
import * as cosy from './cosy';
import * as furniture from './furniture';
import { PANE_SIZE, type PieceKind, roomPlan, WINDOW_Y } from './plan';
import { addPlaque } from './plaque';
import { addStove } from './stove';

/** Height of the room's walls, in metres. */
const WALL_HEIGHT = 3.2;
/** Heights in metres of the wood panels on the walls, and of the low front wall that the camera looks over. */
const PANEL_HEIGHT = 0.9;
const FRONT_WALL_HEIGHT = 0.5;
/** Half the width of the doorway, in metres. */
const HALF_DOORWAY = 1.1;
/** Distance in metres from the room's middle to the plaque, to the right. */
export const PLAQUE_X = 0.45;

/** Functions that add each kind of piece. */
const PIECE_BUILDERS: Record<
  Exclude<PieceKind, 'stove' | 'window'>,
  (group: Group, mats: RoomMats, level: number) => void
> = { ...furniture, ...cosy };

/** Heights in metres of the pieces that hang. */
const HANGING_HEIGHTS: Partial<Record<PieceKind, number>> = {
  jars: 2.62,
  picture: 1.95,
  chandelier: 3.3,
};

type Size = readonly [hw: number, hd: number];

/** Returns the room at a house level; it extends hw and hd metres from its middle to its walls. */
export const buildRoomModel = (level: number, size: Size) =>
  blRig(`sala ${level}`, () => {
    const group = new Group();
    const mats = roomMats();
    const glass = smooth(0xbfd9f2, { emissive: 0xbfd9f2, emissiveIntensity: 1 });
    addFloor(group, mats, size);
    addWalls(group, mats, size);
    addFront(group, mats, size);
    let stove: ReturnType<typeof addStove> | undefined;
    for (const { kind, x, z } of roomPlan(level, size)) {
      const at = addGroup(group, [x, HANGING_HEIGHTS[kind] ?? 0, z]);
      if (kind === 'stove') stove = addStove(at, mats);
      else if (kind === 'window') addWindow(at, mats, glass, level > 3);
      else PIECE_BUILDERS[kind](at, mats, level);
    }
    const plaque = addPlaque(addGroup(group, [PLAQUE_X, 0, -size[1]]), mats);
    if (!stove) throw new Error('A room has a stove.');
    return { group, glass, ...stove, arrow: plaque.arrow };
  });

/** Adds a box that belongs to the room itself: it receives shadows, but casts none on the furniture. */
function addBox(
  group: Group,
  mat: Material,
  [w, h, d]: readonly number[],
  [x, y, z]: readonly number[],
): Mesh {
  const mesh = add(group, gBox(w ?? 1, h ?? 1, d ?? 1), mat, x, y, z, false);
  mesh.receiveShadow = true;
  return mesh;
}

function addFloor(group: Group, mats: RoomMats, [hw, hd]: Size) {
  const tones = [mats.floorA, mats.floorB, mats.floorC, mats.floorB];
  addBox(group, mats.gap, [2 * hw, 0.1, 2 * hd + 0.4], [0, -0.07, 0.2]);
  const n = Math.round((2 * hd + 0.4) / 0.4);
  const boardWidth = (2 * hd + 0.4) / n;
  for (let i = 0; i < n; i++) {
    const z = -hd + (i + 0.5) * boardWidth;
    // in each row the boards meet at a different place
    const cut = hw * (0.5 * Math.sin(i * 2.4));
    for (const [a, b, k] of [
      [-hw, cut, 0],
      [cut, hw, 1],
    ] as const) {
      const tone = tones[(i * 3 + k) % 4] ?? mats.floorA;
      addBox(group, tone, [b - a - 0.02, 0.06, boardWidth - 0.025], [(a + b) / 2, -0.03, z]);
    }
  }
}

function addWalls(group: Group, mats: RoomMats, [hw, hd]: Size) {
  const addWall = (length: number, x: number, z: number, turn: number) => {
    const w = addGroup(group, [x, 0, z], [0, turn, 0]);
    addBox(w, mats.wall, [length + 0.4, WALL_HEIGHT, 0.2], [0, WALL_HEIGHT / 2, -0.1]);
    const stripes = Math.round(length / 0.8);
    for (let i = 0; i < stripes; i++) {
      const sx = ((i + 0.5) / stripes - 0.5) * length;
      addBox(
        w,
        mats.stripe,
        [0.34, WALL_HEIGHT - PANEL_HEIGHT - 0.2, 0.01],
        [sx, (WALL_HEIGHT + PANEL_HEIGHT) / 2, 0.004],
      );
    }
    addBox(w, mats.panel, [length, PANEL_HEIGHT, 0.06], [0, PANEL_HEIGHT / 2, 0.02]);
    const boards = Math.round(length / 0.42);
    for (let i = 1; i < boards; i++) {
      addBox(
        w,
        mats.panelD,
        [0.025, PANEL_HEIGHT - 0.2, 0.01],
        [(i / boards - 0.5) * length, PANEL_HEIGHT / 2, 0.052],
      );
    }
    addBox(w, mats.panelD, [length, 0.14, 0.08], [0, 0.07, 0.03]);
    addBox(w, mats.woodL, [length, 0.07, 0.12], [0, PANEL_HEIGHT + 0.02, 0.04]);
    addBox(w, mats.beam, [length + 0.4, 0.16, 0.3], [0, WALL_HEIGHT + 0.06, -0.08]);
  };
  addWall(2 * hw, 0, -hd, 0);
  addWall(2 * hd + 0.4, -hw, 0.2, Math.PI / 2);
  addWall(2 * hd + 0.4, hw, 0.2, -Math.PI / 2);

  const side = hw - HALF_DOORWAY;
  for (const s of [1, -1]) {
    const x = s * (HALF_DOORWAY + side / 2);
    addBox(group, mats.panel, [side, FRONT_WALL_HEIGHT, 0.2], [x, FRONT_WALL_HEIGHT / 2, hd + 0.3]);
    addBox(group, mats.woodL, [side + 0.06, 0.08, 0.28], [x, FRONT_WALL_HEIGHT + 0.03, hd + 0.3]);
    addBox(
      group,
      mats.beam,
      [0.2, FRONT_WALL_HEIGHT + 0.3, 0.3],
      [s * HALF_DOORWAY, (FRONT_WALL_HEIGHT + 0.3) / 2, hd + 0.3],
    );
    addBox(
      group,
      mats.beam,
      [0.22, WALL_HEIGHT, 0.22],
      [s * (hw + 0.02), WALL_HEIGHT / 2, -hd - 0.02],
    );
  }
  addBox(group, mats.panelD, [2 * HALF_DOORWAY, 0.05, 0.3], [0, -0.01, hd + 0.3]);
}

/** Adds the open front as seen from the garden: posts in front of the side walls, a stone foundation and two steps. */
function addFront(group: Group, mats: RoomMats, [hw, hd]: Size) {
  const stones = [mats.stoneA, mats.stoneB, mats.stoneC];
  const foot = hw + 0.34 - HALF_DOORWAY;
  const n = Math.round(foot / 0.62);
  for (const s of [1, -1]) {
    addBox(
      group,
      mats.wood,
      [0.32, WALL_HEIGHT + 0.2, 0.16],
      [s * (hw + 0.1), WALL_HEIGHT / 2 + 0.04, hd + 0.64],
    );
    addBox(group, mats.woodL, [0.4, 0.1, 0.24], [s * (hw + 0.1), WALL_HEIGHT + 0.17, hd + 0.64]);
    // the joints between the stones
    addBox(group, mats.gap, [foot, 0.28, 0.3], [s * (HALF_DOORWAY + foot / 2), -0.2, hd + 0.42]);
    for (let i = 0; i < n; i++) {
      const x = HALF_DOORWAY + ((i + 0.5) / n) * foot;
      const tone = stones[(i * 2 + (s > 0 ? 1 : 0)) % 3] ?? mats.stoneA;
      addBox(group, tone, [foot / n - 0.04, 0.3, 0.34], [s * x, -0.19, hd + 0.46 + 0.02 * (i % 2)]);
    }
  }
  addBox(group, mats.stoneB, [2 * HALF_DOORWAY + 0.2, 0.2, 0.62], [0, -0.14, hd + 0.74]);
  addBox(group, mats.stoneA, [2 * HALF_DOORWAY + 0.7, 0.16, 0.6], [0, -0.28, hd + 1.2]);
}

function addWindow(group: Group, mats: RoomMats, glass: Material, curtains: boolean) {
  const w = addGroup(group, [0, WINDOW_Y, 0.02]);
  addBox(w, mats.woodL, [1.6, 1.3, 0.06], [0, 0, 0.01]);
  addBox(w, glass, [...PANE_SIZE, 0.04], [0, 0, 0.04]);
  addBox(w, mats.woodL, [0.07, 1.1, 0.06], [0, 0, 0.05]);
  addBox(w, mats.woodL, [1.4, 0.07, 0.06], [0, 0.08, 0.05]);
  addBox(w, mats.woodL, [1.8, 0.07, 0.24], [0, -0.68, 0.08]);
  if (!curtains) return;
  addBox(w, mats.woodD, [2.1, 0.05, 0.05], [0, 0.74, 0.14]);
  for (const s of [1, -1]) {
    for (let i = 0; i < 4; i++) {
      addBox(
        w,
        mats.curtain,
        [0.11, 1.5, 0.07],
        [s * (0.66 + 0.1 * i), -0.02, 0.1 + 0.03 * (i % 2)],
      );
    }
    addBox(w, mats.gold, [0.42, 0.05, 0.12], [s * 0.81, -0.3, 0.12]);
  }
}
