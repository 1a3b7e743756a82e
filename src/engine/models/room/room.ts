/*
 * Builds a room out of boxes: floor, walls, a low front with a doorway, the outside of that front,
 * and the furnishings that the plan lists for the level. The helpers add to one group with the
 * same axes: x to the right, z towards the front, and the walking surface at y 0. Each furnishing
 * gets a group of its own at its planned place, and its builder works from that group's origin.
 * The parts meant to change later, namely the glass, the stove's fire and pot, and the arrow, are
 * returned beside the group.
 */
import { Group, type Material, type Mesh } from 'three';
import { add, addGroup } from '../../core/meshes';
import { gBox } from '../../core/shapes';
import { blRig } from '../merge';
import { smooth } from '../palette';
import * as decorations from './decorations';
import * as furniture from './furniture';
import { type FurnishingKind, PANE_SIZE, roomFurnishings, WINDOW_Y } from './plan';
import { addPlaque } from './plaque';
import { type RoomMaterials, roomMaterials } from './room-mats';
import { addStove } from './stove';

/** Height of the room's walls, in metres. */
const WALL_HEIGHT = 3.2;
/** Height in metres of the wood panels on the walls. */
const PANEL_HEIGHT = 0.9;
/** Height in metres of the low front wall, which the camera looks over. */
const FRONT_WALL_HEIGHT = 0.5;
/** Half the width of the doorway, in metres. */
const HALF_DOORWAY_WIDTH = 1.1;
/** Distance in metres from the room's middle to the plaque, to the right. */
export const PLAQUE_X = 0.45;

/** Functions that add each kind of furnishing. The stove and the windows have functions with other parameters. */
const FURNISHING_BUILDERS: Record<
  Exclude<FurnishingKind, 'stove' | 'window'>,
  (group: Group, materials: RoomMaterials, level: number) => void
> = { ...furniture, ...decorations };

/** Heights in metres of the furnishings that hang. */
const HANGING_HEIGHTS: Partial<Record<FurnishingKind, number>> = {
  jars: 2.62,
  picture: 1.95,
  chandelier: 3.3,
};

type RoomHalfSize = readonly [halfWidth: number, halfDepth: number];

/** Returns the room at a house level; `halfSize` is the distance in metres from its middle to its walls. */
export const buildRoomModel = (level: number, halfSize: RoomHalfSize) =>
  blRig(`sala ${level}`, () => {
    const group = new Group();
    const materials = roomMaterials();
    // One material for all panes of the room; it is returned, so a single change alters every
    // window.
    const glass = smooth(0xbfd9f2, { emissive: 0xbfd9f2, emissiveIntensity: 1 });
    addFloor(group, materials, halfSize);
    addWalls(group, materials, halfSize);
    addFront(group, materials, halfSize);
    let stove: ReturnType<typeof addStove> | undefined;
    for (const { kind, x, z } of roomFurnishings(level, halfSize)) {
      // A kind without a hanging height stands on the floor, at 0; jars, for example, start at
      // 2.62.
      const furnishingGroup = addGroup(group, [x, HANGING_HEIGHTS[kind] ?? 0, z]);
      // The stove's result is kept for the return value. Testing these two kinds first also
      // narrows `kind` to those that have an entry in FURNISHING_BUILDERS. Curtains appear from
      // level 4.
      if (kind === 'stove') stove = addStove(furnishingGroup, materials);
      else if (kind === 'window') addWindow(furnishingGroup, materials, glass, level > 3);
      else FURNISHING_BUILDERS[kind](furnishingGroup, materials, level);
    }
    const plaque = addPlaque(addGroup(group, [PLAQUE_X, 0, -halfSize[1]]), materials);
    // Spreading an undefined stove would silently leave out `fire` and `pot`, so a plan without a
    // stove stops here instead.
    if (!stove) throw new Error('A room has a stove.');
    return { group, glass, ...stove, arrow: plaque.arrow };
  });

/** Adds a box that belongs to the room itself: it receives shadows, but casts none on the furniture. */
function addBox(
  group: Group,
  mat: Material,
  [width, height, depth]: readonly number[],
  [x, y, z]: readonly number[],
): Mesh {
  const mesh = add(group, gBox(width ?? 1, height ?? 1, depth ?? 1), mat, x, y, z, false);
  mesh.receiveShadow = true;
  return mesh;
}

function addFloor(group: Group, materials: RoomMaterials, [halfWidth, halfDepth]: RoomHalfSize) {
  // The middle tone is listed twice, so it covers half of the boards.
  const boardMaterials = [
    materials.lightFloor,
    materials.floor,
    materials.darkFloor,
    materials.floor,
  ];
  // A base that shows in the gaps, with its top 2 cm below the boards' surface. The extra 0.4 m
  // lies wholly at the front, under the low wall.
  addBox(group, materials.gap, [2 * halfWidth, 0.1, 2 * halfDepth + 0.4], [0, -0.07, 0.2]);
  // Rounds to boards about 0.4 m wide, then adjusts the width so that they fill the depth exactly.
  // With a half depth of 2.75, 5.9 m gives 15 boards of about 0.393 m.
  const boardCount = Math.round((2 * halfDepth + 0.4) / 0.4);
  const boardWidth = (2 * halfDepth + 0.4) / boardCount;
  for (let i = 0; i < boardCount; i++) {
    const z = -halfDepth + (i + 0.5) * boardWidth;
    // in each row the boards meet at a different place
    const jointX = halfWidth * (0.5 * Math.sin(i * 2.4));
    for (const [left, right, boardInRow] of [
      [-halfWidth, jointX, 0],
      [jointX, halfWidth, 1],
    ] as const) {
      // The pattern repeats after four rows: indices 0 and 1, then 3 and 0, 2 and 3, 1 and 2. The
      // two boards of a row therefore always differ in tone.
      const boardMaterial = boardMaterials[(i * 3 + boardInRow) % 4] ?? materials.lightFloor;
      addBox(
        group,
        boardMaterial,
        [right - left - 0.02, 0.06, boardWidth - 0.025],
        [(left + right) / 2, -0.03, z],
      );
    }
  }
}

function addWalls(group: Group, materials: RoomMaterials, [halfWidth, halfDepth]: RoomHalfSize) {
  // Builds a wall along its own x axis with the inner face at z 0, looking towards positive z;
  // `angle` turns that face into the room. The layers end at different depths, from the stripes at
  // 9 mm to the rail at 10 cm, so that no two faces coincide and flicker. Keep those steps when
  // changing a thickness.
  const addWall = (length: number, x: number, z: number, angle: number) => {
    const wall = addGroup(group, [x, 0, z], [0, angle, 0]);
    addBox(wall, materials.wall, [length + 0.4, WALL_HEIGHT, 0.2], [0, WALL_HEIGHT / 2, -0.1]);
    // The stripes sit in the middle of equal parts of about 0.8 m. A wall of 4 m gets five, at
    // -1.6, -0.8, 0, 0.8 and 1.6.
    const stripeCount = Math.round(length / 0.8);
    for (let i = 0; i < stripeCount; i++) {
      const stripeX = ((i + 0.5) / stripeCount - 0.5) * length;
      addBox(
        wall,
        materials.stripe,
        [0.34, WALL_HEIGHT - PANEL_HEIGHT - 0.2, 0.01],
        [stripeX, (WALL_HEIGHT + PANEL_HEIGHT) / 2, 0.004],
      );
    }
    addBox(wall, materials.panel, [length, PANEL_HEIGHT, 0.06], [0, PANEL_HEIGHT / 2, 0.02]);
    const boardCount = Math.round(length / 0.42);
    // Starts at 1 and stops before the count, because grooves belong only between boards, not at
    // the ends of the wall.
    for (let i = 1; i < boardCount; i++) {
      addBox(
        wall,
        materials.darkPanel,
        [0.025, PANEL_HEIGHT - 0.2, 0.01],
        [(i / boardCount - 0.5) * length, PANEL_HEIGHT / 2, 0.052],
      );
    }
    addBox(wall, materials.darkPanel, [length, 0.14, 0.08], [0, 0.07, 0.03]);
    addBox(wall, materials.lightWood, [length, 0.07, 0.12], [0, PANEL_HEIGHT + 0.02, 0.04]);
    addBox(wall, materials.beam, [length + 0.4, 0.16, 0.3], [0, WALL_HEIGHT + 0.06, -0.08]);
  };
  addWall(2 * halfWidth, 0, -halfDepth, 0);
  // The side walls are 0.4 longer and shifted by 0.2, so they still start at the back wall but
  // reach the outer face of the low front wall.
  addWall(2 * halfDepth + 0.4, -halfWidth, 0.2, Math.PI / 2);
  addWall(2 * halfDepth + 0.4, halfWidth, 0.2, -Math.PI / 2);

  // The length left on each side of the doorway; the half width must be larger than
  // HALF_DOORWAY_WIDTH. With a half width of 3, each piece is 1.9 long and centred at 2.05.
  const wallLength = halfWidth - HALF_DOORWAY_WIDTH;
  for (const direction of [1, -1]) {
    const x = direction * (HALF_DOORWAY_WIDTH + wallLength / 2);
    addBox(
      group,
      materials.panel,
      [wallLength, FRONT_WALL_HEIGHT, 0.2],
      [x, FRONT_WALL_HEIGHT / 2, halfDepth + 0.3],
    );
    addBox(
      group,
      materials.lightWood,
      [wallLength + 0.06, 0.08, 0.28],
      [x, FRONT_WALL_HEIGHT + 0.03, halfDepth + 0.3],
    );
    // The door posts are centred on the doorway's edges, so each takes 0.1 m from the opening and
    // 2 m stay free.
    addBox(
      group,
      materials.beam,
      [0.2, FRONT_WALL_HEIGHT + 0.3, 0.3],
      [direction * HALF_DOORWAY_WIDTH, (FRONT_WALL_HEIGHT + 0.3) / 2, halfDepth + 0.3],
    );
    // Posts in the two back corners cover the seams where the walls meet.
    addBox(
      group,
      materials.beam,
      [0.22, WALL_HEIGHT, 0.22],
      [direction * (halfWidth + 0.02), WALL_HEIGHT / 2, -halfDepth - 0.02],
    );
  }
  addBox(
    group,
    materials.darkPanel,
    [2 * HALF_DOORWAY_WIDTH, 0.05, 0.3],
    [0, -0.01, halfDepth + 0.3],
  );
}

/** Adds the open front as seen from the garden: posts in front of the side walls, a stone foundation and two steps. */
function addFront(group: Group, materials: RoomMaterials, [halfWidth, halfDepth]: RoomHalfSize) {
  const stoneMaterials = [materials.stone, materials.darkStone, materials.lightStone];
  const foundationLength = halfWidth + 0.34 - HALF_DOORWAY_WIDTH;
  // Stones of about 0.62 m, fitted to the length. With a half width of 3, the 2.24 m hold four
  // stones, each 0.52 wide with a gap of 0.04.
  const stoneCount = Math.round(foundationLength / 0.62);
  for (const side of [1, -1]) {
    addBox(
      group,
      materials.wood,
      [0.32, WALL_HEIGHT + 0.2, 0.16],
      [side * (halfWidth + 0.1), WALL_HEIGHT / 2 + 0.04, halfDepth + 0.64],
    );
    addBox(
      group,
      materials.lightWood,
      [0.4, 0.1, 0.24],
      [side * (halfWidth + 0.1), WALL_HEIGHT + 0.17, halfDepth + 0.64],
    );
    // the mortar, which shows in the gaps between the stones
    addBox(
      group,
      materials.gap,
      [foundationLength, 0.28, 0.3],
      [side * (HALF_DOORWAY_WIDTH + foundationLength / 2), -0.2, halfDepth + 0.42],
    );
    for (let i = 0; i < stoneCount; i++) {
      const x = HALF_DOORWAY_WIDTH + ((i + 0.5) / stoneCount) * foundationLength;
      // Stepping by two through three tones keeps neighbouring stones different, and the offset
      // for the right side keeps the two sides from mirroring each other.
      const stoneMaterial = stoneMaterials[(i * 2 + (side > 0 ? 1 : 0)) % 3] ?? materials.stone;
      addBox(
        group,
        stoneMaterial,
        [foundationLength / stoneCount - 0.04, 0.3, 0.34],
        [side * x, -0.19, halfDepth + 0.46 + 0.02 * (i % 2)],
      );
    }
  }
  // The upper step's surface is at -0.04 and the lower one's at -0.2. Their depths overlap, so no
  // gap shows between them.
  addBox(
    group,
    materials.darkStone,
    [2 * HALF_DOORWAY_WIDTH + 0.2, 0.2, 0.62],
    [0, -0.14, halfDepth + 0.74],
  );
  addBox(
    group,
    materials.stone,
    [2 * HALF_DOORWAY_WIDTH + 0.7, 0.16, 0.6],
    [0, -0.28, halfDepth + 1.2],
  );
}

function addWindow(group: Group, materials: RoomMaterials, glass: Material, hasCurtains: boolean) {
  const windowGroup = addGroup(group, [0, WINDOW_Y, 0.02]);
  addBox(windowGroup, materials.lightWood, [1.6, 1.3, 0.06], [0, 0, 0.01]);
  addBox(windowGroup, glass, [...PANE_SIZE, 0.04], [0, 0, 0.04]);
  addBox(windowGroup, materials.lightWood, [0.07, 1.1, 0.06], [0, 0, 0.05]);
  // This bar sits 0.08 above the window's middle. buildSunlight leaves its shadow at the same
  // height, so move both together.
  addBox(windowGroup, materials.lightWood, [1.4, 0.07, 0.06], [0, 0.08, 0.05]);
  addBox(windowGroup, materials.lightWood, [1.8, 0.07, 0.24], [0, -0.68, 0.08]);
  if (!hasCurtains) return;
  addBox(windowGroup, materials.darkWood, [2.1, 0.05, 0.05], [0, 0.74, 0.14]);
  for (const side of [1, -1]) {
    // Four folds overlap by 1 cm, and every second one is 3 cm further forward. Their centres run
    // from 0.66 to 0.96, which puts the gold tie at the mean, 0.81.
    for (let i = 0; i < 4; i++) {
      addBox(
        windowGroup,
        materials.curtain,
        [0.11, 1.5, 0.07],
        [side * (0.66 + 0.1 * i), -0.02, 0.1 + 0.03 * (i % 2)],
      );
    }
    addBox(windowGroup, materials.gold, [0.42, 0.05, 0.12], [side * 0.81, -0.3, 0.12]);
  }
}
