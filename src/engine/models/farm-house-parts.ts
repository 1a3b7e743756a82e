import type { Group, Material, Mesh, Object3D } from 'three';
import { add, addGroup, stdMat, type Vec3 } from '../core/meshes';
import { gBox, gCone, gCyl, gIco } from '../core/shapes';
import { houseGlow } from './glow';
import { brightMat, darker, mats, smooth } from './palette';
import { layTiles, prismRoof, roofTileMaterials, tileGable } from './roofs';

/** How one house looks: its colours, and the direction of the boards on its walls. */
export interface HouseStyle {
  wall: number;
  roof: number;
  frame: number;
  /** without this colour the windows have no shutters */
  shutter?: number;
  door: number;
  /** colour of floor, steps and porch posts; without it the posts have the frames' colour */
  wood?: number;
  /** boards on the walls: `h` horizontal, `v` vertical */
  boardDirection: 'h' | 'v';
}

type Vec2 = readonly [number, number];

/** Colour of the wood in houses whose style has none of its own. */
const DEFAULT_WOOD_COLOUR = 0x9a6a42;

/**
 * Creates a material for painted parts. It glows a little, because walls in the shade of the roof would look dirty
 * otherwise.
 */
const paintMat = (color: number, roughness = 0.78) => brightMat(color, 0.2, { roughness });

/** Creates the materials for a house's colours. Don't change them later: all copies of the house's model share them. */
export function houseMaterials(style: HouseStyle) {
  const wood = smooth(style.wood ?? DEFAULT_WOOD_COLOUR, { roughness: 0.85 });
  const frame = paintMat(style.frame);
  return {
    wall: paintMat(style.wall, 0.9),
    boards: paintMat(darker(style.wall, 0.9), 0.9),
    roof: stdMat(style.roof, { roughness: 0.8 }),
    tiles: roofTileMaterials(style.roof),
    darkRoof: stdMat(darker(style.roof, 0.7), { roughness: 0.8 }),
    frame,
    shutter: style.shutter === undefined ? null : paintMat(style.shutter),
    shutterSlat: style.shutter === undefined ? null : paintMat(darker(style.shutter, 0.82)),
    door: paintMat(style.door),
    doorPanel: paintMat(darker(style.door, 0.82)),
    wood,
    floorGap: smooth(darker(style.wood ?? DEFAULT_WOOD_COLOUR, 0.7), { roughness: 0.85 }),
    post: style.wood === undefined ? frame : wood,
    stone: stdMat(0xa49d90, { roughness: 0.95 }),
    darkStone: stdMat(0x8d867a, { roughness: 0.95 }),
    boardDirection: style.boardDirection,
  };
}
export type HouseMaterials = ReturnType<typeof houseMaterials>;

/**
 * Which shadows a piece of the house has: `body` casts and receives shadows, `flat` only receives them. `trim` does
 * neither, so that small parts stay bright under the roof.
 */
type ShadowRole = 'body' | 'flat' | 'trim';

/** Adds a box of the given size with its middle at (x, y, z), in metres. */
export function addBox(
  parent: Object3D,
  mat: Material,
  [width, height, depth]: Vec3,
  [x, y, z]: Vec3,
  role: ShadowRole = 'body',
): Mesh {
  const mesh = add(parent, gBox(width, height, depth), mat, x, y, z, role === 'body');
  mesh.receiveShadow = role !== 'trim';
  return mesh;
}

/** Adds a group whose +z axis points to one side of the house: 0 front, 1 east, 2 back, 3 west. */
export const addSideGroup = (parent: Object3D, side: number, x = 0, z = 0) =>
  addGroup(parent, [x, 0, z], [0, (side * Math.PI) / 2, 0]);

/** Adds the walls of a storey around (0, z), from height y up. */
export function addStorey(
  group: Object3D,
  materials: HouseMaterials,
  {
    width,
    height,
    depth,
    y = 0,
    z = 0,
  }: { width: number; height: number; depth: number; y?: number; z?: number },
): void {
  addBox(group, materials.wall, [width, height, depth], [0, y + height / 2, z]);
  // each board is a box through the whole house, slightly larger than the house, so that it shows on opposite walls
  if (materials.boardDirection === 'h') {
    for (let boardY = 0.55; boardY < height - 0.1; boardY += 0.32) {
      addBox(
        group,
        materials.boards,
        [width + 0.02, 0.025, depth + 0.02],
        [0, y + boardY, z],
        'flat',
      );
    }
    return;
  }
  const placeBoards = (length: number, placeBoard: (position: number) => void) => {
    const boardsPerSide = Math.floor((length - 0.3) / 0.9);
    for (let i = -boardsPerSide; i <= boardsPerSide; i++) placeBoard(i * 0.45);
  };
  placeBoards(width, (x) =>
    addBox(group, materials.boards, [0.05, height, depth + 0.03], [x, y + height / 2, z], 'flat'),
  );
  placeBoards(depth, (dz) =>
    addBox(
      group,
      materials.boards,
      [width + 0.03, height, 0.05],
      [0, y + height / 2, z + dz],
      'flat',
    ),
  );
}

/** Adds the stone foundation, with single stones that stick out, and the posts at the house's corners. */
export function addFoundationAndPosts(
  group: Object3D,
  materials: HouseMaterials,
  { width, height, depth, z = 0 }: { width: number; height: number; depth: number; z?: number },
): void {
  addBox(group, materials.stone, [width + 0.14, 0.3, depth + 0.14], [0, 0.15, z]);
  for (const side of [0, 1, 2, 3]) {
    const [wallLength, distanceToOppositeWall] = side % 2 ? [depth, width] : [width, depth];
    const wall = addSideGroup(group, side, 0, z);
    const stoneCount = Math.floor(wallLength / 0.62);
    for (let i = 0; i < stoneCount; i++) {
      const x = ((i + 0.5) / stoneCount - 0.5) * wallLength;
      const stoneY = i % 2 ? 0.2 : 0.1;
      addBox(
        wall,
        materials.darkStone,
        [0.3 + 0.06 * (i % 3), 0.11, 0.06],
        [x, stoneY, distanceToOppositeWall / 2 + 0.06],
      );
    }
  }
  for (const x of [-width / 2, width / 2]) {
    for (const dz of [-depth / 2, depth / 2]) {
      addBox(group, materials.frame, [0.14, height - 0.3, 0.14], [x, height / 2 + 0.15, z + dz]);
    }
  }
}

/**
 * Adds a gable roof on walls that end at height y. `span` is its size along z, `length` its size along x, and `height`
 * the ridge's height above the walls.
 */
export function addGableRoof(
  group: Object3D,
  materials: HouseMaterials,
  {
    span,
    length,
    height,
    y,
    z = 0,
  }: { span: number; length: number; height: number; y: number; z?: number },
): void {
  const roof = addGroup(group, [0, y, z]);
  prismRoof(roof, span, length, height, materials.roof, height / 3).receiveShadow = true;
  // the next two prisms are a little longer than the roof, so only their ends show: painted boards along the edge of
  // the gable, and the wall inside them
  prismRoof(
    roof,
    span * 0.9,
    length + 0.03,
    height * 0.9,
    materials.frame,
    height * 0.3 + 0.02,
  ).castShadow = false;
  prismRoof(
    roof,
    span * 0.78,
    length + 0.05,
    height * 0.78,
    materials.wall,
    height * 0.26 + 0.02,
  ).castShadow = false;
  const ridge = add(roof, gCyl(0.08, 0.08, length + 0.12, 8), materials.darkRoof, 0, height, 0);
  ridge.rotation.z = Math.PI / 2;

  for (const side of [1, 3])
    addRoundWindow(
      addSideGroup(roof, side),
      materials,
      0.14 * height,
      height * 0.36,
      length / 2 + 0.03,
    );

  tileGable(roof, span, length, height, materials.tiles);
  for (const side of [0, 2]) {
    addBox(
      addSideGroup(roof, side),
      materials.frame,
      [length, 0.1, 0.07],
      [0, 0, span / 2 - 0.02],
      'trim',
    );
  }
}

function addRoundWindow(
  gableEnd: Group,
  materials: HouseMaterials,
  radius: number,
  y: number,
  z: number,
) {
  const rim = add(
    gableEnd,
    gCyl(radius + 0.06, radius + 0.06, 0.06, 20),
    materials.frame,
    0,
    y,
    z,
    false,
  );
  const glass = add(gableEnd, gCyl(radius, radius, 0.08, 20), houseGlow, 0, y, z, false);
  rim.rotation.x = glass.rotation.x = Math.PI / 2;
  addBox(gableEnd, materials.frame, [0.035, 2 * radius, 0.02], [0, y, z + 0.04], 'trim');
  addBox(gableEnd, materials.frame, [2 * radius, 0.035, 0.02], [0, y, z + 0.04], 'trim');
}

/** Adds a window that faces +z, with its middle at (x, y, z). The given size is that of its glass. */
export function houseWindow(
  wall: Object3D,
  materials: HouseMaterials,
  [x, y, z]: Vec3,
  [width, height]: Vec2,
  { flowers = false, shutters = true } = {},
): void {
  const group = addGroup(wall, [x, y, z]);
  addBox(group, materials.frame, [width + 0.16, height + 0.16, 0.08], [0, 0, 0.02], 'trim');
  addBox(group, houseGlow, [width, height, 0.04], [0, 0, 0.05], 'trim');
  addBox(group, materials.frame, [0.04, height, 0.03], [0, 0, 0.07], 'trim');
  addBox(group, materials.frame, [width, 0.04, 0.03], [0, 0.06 * height, 0.07], 'trim');
  addBox(group, materials.frame, [width + 0.26, 0.06, 0.16], [0, -height / 2 - 0.1, 0.06], 'trim');
  if (materials.shutter && materials.shutterSlat && shutters) {
    const shutterWidth = 0.44 * width;
    for (const side of [-1, 1]) {
      const shutterX = side * (width / 2 + 0.08 + shutterWidth / 2);
      addBox(
        group,
        materials.shutter,
        [shutterWidth, height + 0.12, 0.05],
        [shutterX, 0, 0.03],
        'trim',
      );
      for (let i = 0; i < 5; i++) {
        const slatY = ((i + 0.5) / 5 - 0.5) * height;
        addBox(
          group,
          materials.shutterSlat,
          [shutterWidth * 0.72, 0.035, 0.03],
          [shutterX, slatY, 0.055],
          'trim',
        );
      }
    }
  }
  if (flowers) addFlowerBox(group, width + 0.2, -height / 2 - 0.2, materials);
}

function addFlowerBox(group: Object3D, width: number, y: number, materials: HouseMaterials) {
  const { leaf, red, pink, orange } = mats();
  addBox(group, materials.wood, [width, 0.15, 0.2], [0, y, 0.16]);
  [red, pink, orange, red].forEach((bloom, i) => {
    const x = ((i + 0.5) / 4 - 0.5) * (width - 0.04);
    add(group, gIco(0.1, 1), leaf, x, y + 0.11, 0.16, false);
    add(group, gIco(0.055, 0), bloom, x + 0.02, y + 0.2, 0.2, false);
    add(group, gIco(0.04, 0), bloom, x - 0.05, y + 0.14, 0.25, false);
  });
}

/**
 * Adds the door, standing on (x, y, z). Marks its pieces, so that `houseUnderMouse` can tell the door from the rest of
 * the house.
 */
export function addHouseDoor(
  wall: Object3D,
  materials: HouseMaterials,
  [x, y, z]: Vec3,
  [width, height]: Vec2,
): void {
  const group = addGroup(wall, [x, y + height / 2, z]);
  addBox(group, materials.frame, [width + 0.14, height + 0.07, 0.12], [0, 0.035, 0.04], 'flat');
  addBox(group, materials.door, [width, height, 0.08], [0, 0, 0.08], 'flat');
  addBox(
    group,
    materials.doorPanel,
    [width * 0.68, height * 0.3, 0.03],
    [0, -height * 0.25, 0.12],
    'flat',
  );
  addBox(
    group,
    materials.doorPanel,
    [width * 0.68, height * 0.4, 0.03],
    [0, height * 0.2, 0.12],
    'flat',
  );
  add(group, gIco(0.05, 1), mats().gold, width * 0.4, -0.04, 0.15, false);
  for (const piece of group.children) piece.userData.door = true;
}

/** Adds a wall lantern, which lights up together with the windows. */
export function addWallLamp(wall: Object3D, materials: HouseMaterials, [x, y, z]: Vec3): void {
  addBox(wall, materials.darkRoof, [0.05, 0.05, 0.16], [x, y + 0.17, z + 0.07], 'trim');
  addBox(wall, houseGlow, [0.12, 0.17, 0.12], [x, y, z + 0.13], 'trim');
  addBox(wall, materials.darkRoof, [0.15, 0.03, 0.15], [x, y - 0.1, z + 0.13], 'trim');
  const cap = add(wall, gCone(0.13, 0.1, 4), materials.darkRoof, x, y + 0.13, z + 0.13, false);
  cap.rotation.y = Math.PI / 4;
}

/** Adds a stone chimney; smoke leaves it at (x, topY, z). */
export function addChimney(
  group: Object3D,
  materials: HouseMaterials,
  [x, topY, z]: Vec3,
  height: number,
  width = 0.6,
): void {
  addBox(group, materials.stone, [width, height, width], [x, topY - 0.1 - height / 2, z]);
  for (let i = 0; i < 7; i++) {
    const y = topY - 0.3 - i * 0.16;
    const offset = (i % 2 ? 0.16 : -0.14) * width;
    addBox(
      group,
      materials.darkStone,
      [width * 0.42, 0.1, width + 0.04],
      [x + offset, y, z],
      'flat',
    );
    addBox(
      group,
      materials.darkStone,
      [width + 0.04, 0.1, width * 0.42],
      [x, y - 0.08, z - offset],
      'flat',
    );
  }
  addBox(group, materials.darkRoof, [width + 0.16, 0.1, width + 0.16], [x, topY - 0.05, z]);
}

interface PorchOptions {
  width: number;
  /** height of the posts' tops above the ground */
  postTopY: number;
  depth: number;
  /** position of the house wall behind the porch */
  wallZ: number;
  /** distances of the posts from the middle, on both sides */
  postDistances: readonly [inner: number, outer: number];
  hasRails: boolean;
}

/** Height of the porch floor in metres; the door stands on it. */
export const PORCH_FLOOR_Y = 0.3;

/** Adds a porch with its posts, roof and, if wanted, railings. */
export function addPorch(group: Object3D, materials: HouseMaterials, options: PorchOptions): void {
  const frontZ = options.wallZ + options.depth;
  addBox(
    group,
    materials.wood,
    [options.width, 0.2, options.depth],
    [0, PORCH_FLOOR_Y - 0.1, options.wallZ + options.depth / 2],
  );
  addBox(
    group,
    materials.floorGap,
    [options.width - 0.12, 0.1, options.depth - 0.06],
    [0, 0.05, options.wallZ + options.depth / 2],
    'flat',
  );
  for (let x = 0.3 - options.width / 2; x < options.width / 2 - 0.1; x += 0.3) {
    addBox(
      group,
      materials.floorGap,
      [0.02, 0.01, options.depth - 0.02],
      [x, PORCH_FLOOR_Y, options.wallZ + options.depth / 2],
      'flat',
    );
  }
  const postZ = frontZ - 0.14;
  for (const side of [-1, 1]) {
    const [inner, outer] = options.postDistances.map((x) => x * side) as [number, number];
    for (const x of [inner, outer]) {
      addBox(
        group,
        materials.post,
        [0.16, options.postTopY - PORCH_FLOOR_Y, 0.16],
        [x, (options.postTopY + PORCH_FLOOR_Y) / 2, postZ],
      );
      addBox(group, materials.post, [0.24, 0.08, 0.24], [x, PORCH_FLOOR_Y + 0.04, postZ], 'flat');
      addBox(
        group,
        materials.post,
        [0.24, 0.08, 0.24],
        [x, options.postTopY - 0.04, postZ],
        'flat',
      );
    }
    if (options.hasRails) {
      addRailing(group, materials, [inner, postZ], [outer, postZ]);
      addRailing(group, materials, [outer, postZ], [outer, options.wallZ]);
    }
  }
  addBox(group, materials.post, [options.width, 0.12, 0.12], [0, options.postTopY + 0.04, postZ]);
  const porchRoof = addBox(
    group,
    materials.roof,
    [options.width + 0.3, 0.1, options.depth + 0.3],
    [0, options.postTopY + 0.24, options.wallZ + options.depth / 2 + 0.1],
  );
  porchRoof.rotation.x = 0.16;
  layTiles(
    addGroup(porchRoof, [0, 0.05, 0]),
    options.width + 0.32,
    options.depth + 0.3,
    materials.tiles,
  );
  addBox(
    porchRoof,
    materials.frame,
    [options.width + 0.32, 0.13, 0.05],
    [0, -0.01, options.depth / 2 + 0.15],
    'trim',
  );
}

/** Adds a handrail with balusters between two points (x, z) of the porch. */
function addRailing(
  group: Object3D,
  materials: HouseMaterials,
  [startX, startZ]: Vec2,
  [endX, endZ]: Vec2,
) {
  const length = Math.hypot(endX - startX, endZ - startZ);
  const railing = addGroup(
    group,
    [(startX + endX) / 2, PORCH_FLOOR_Y, (startZ + endZ) / 2],
    [0, Math.atan2(startZ - endZ, endX - startX), 0],
  );
  addBox(railing, materials.post, [length, 0.06, 0.09], [0, 0.85, 0]);
  addBox(railing, materials.post, [length, 0.04, 0.06], [0, 0.12, 0], 'flat');
  for (let x = 0.22 - length / 2; x < length / 2 - 0.05; x += 0.22) {
    addBox(railing, materials.post, [0.04, 0.75, 0.04], [x, 0.47, 0], 'flat');
  }
}

/** Adds a step in front of the door, from the wall at z outward. */
export function addDoorStep(
  group: Object3D,
  mat: Material,
  width: number,
  z: number,
  { depth = 0.36, height = 0.15 } = {},
): void {
  addBox(group, mat, [width, height, depth], [0, height / 2, z + depth / 2], 'flat');
}

/** Adds a pot with a round shrub, standing on (x, y, z). */
export function addShrubPot(group: Object3D, potMaterial: Material, [x, y, z]: Vec3): void {
  add(group, gCyl(0.17, 0.12, 0.3, 10), potMaterial, x, y + 0.15, z);
  add(group, gIco(0.24, 1), mats().darkLeaf, x, y + 0.5, z);
}
