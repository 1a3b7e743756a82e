/*
 * Assembles one of four farm houses from shared parts such as storeys, roofs, doors and windows.
 * The level picks a style and a model: the style becomes a set of materials, and the model's
 * `build` fills an empty group with pieces made of them. In all models y points up and the front
 * door faces +z; for the other walls a side group is turned so that its local z is the distance
 * outward. The model's smoke point places the chimney and is then stored in `userData.chimney`, so
 * that smoke and chimney agree.
 */
import { Group } from 'three';
import { add, addGroup, stdMat, type Vec3 } from '../core/meshes';
import { gCone, gCyl, gIco } from '../core/shapes';
import {
  addBox,
  addChimney,
  addDoorStep,
  addFoundationAndPosts,
  addGableRoof,
  addHouseDoor,
  addPorch,
  addShrubPot,
  addSideGroup,
  addStorey,
  addWallLamp,
  type HouseMaterials,
  type HouseStyle,
  houseMaterials,
  houseWindow,
  PORCH_FLOOR_Y,
} from './farm-house-parts';
import { blRig } from './merge';
import { mats } from './palette';
import { prismRoof, tileGable } from './roofs';

/** Look of the farm house, by its level; levels begin at 1. */
const HOUSE_STYLE: readonly (HouseStyle | null)[] = [
  null,
  {
    wall: 0xf3e3c3,
    roof: 0xb8432f,
    frame: 0xfaf6ec,
    shutter: 0x5c9a5a,
    door: 0x7a4a2a,
    boardDirection: 'h',
  },
  {
    wall: 0xf6ecd8,
    roof: 0xb5402e,
    frame: 0xffffff,
    shutter: 0x3f6fa8,
    door: 0x6b3f22,
    boardDirection: 'h',
  },
  {
    wall: 0xf4e3b0,
    roof: 0x9e3a2c,
    frame: 0xffffff,
    shutter: 0x4f8a8a,
    door: 0x5e8a4a,
    boardDirection: 'h',
  },
  {
    wall: 0xf7f5ef,
    roof: 0x474c57,
    frame: 0x2f3238,
    door: 0x2f3238,
    wood: 0xa8754a,
    boardDirection: 'v',
  },
];

/**
 * In each model the smoke point lies above the ridge of the roof: for the cottage 3.3 against 2 +
 * 1.15 = 3.15, for the manor 7.65 against 5 + 2 = 7.
 */
interface HouseModel {
  /** where smoke leaves the chimney */
  smokePoint: Vec3;
  build(group: Group, materials: HouseMaterials, smokePoint: Vec3): void;
}

const cottage: HouseModel = {
  smokePoint: [-0.9, 3.3, -0.5],
  build(group, materials, [chimneyX, chimneyTop, chimneyZ]) {
    const houseSize = { width: 3, height: 2, depth: 2.6 };
    addStorey(group, materials, houseSize);
    addFoundationAndPosts(group, materials, houseSize);
    // The ridge runs along x, so `span` covers the depth and `length` the width. Both exceed the
    // walls to form eaves: 3.3 over 2.6, and 3.6 over 3.
    addGableRoof(group, materials, { span: 3.3, length: 3.6, height: 1.15, y: 2 });
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, 1.3], [0.75, 1.45]);
    houseWindow(group, materials, [0.94, 1.25, 1.3], [0.42, 0.62], { flowers: true });
    addWallLamp(group, materials, [-0.62, 1.5, 1.3]);
    addDoorStep(group, materials.wood, 1.05, 1.3);
    const iron = stdMat(0x55504a, { roughness: 0.6 });
    // The pipe is 1 long and placed by its middle, so it ends exactly at the smoke point and its
    // lower end, at 2.3, is hidden under the roof. The cap starts 0.03 above it, which leaves a
    // gap for the smoke.
    add(group, gCyl(0.09, 0.09, 1, 10), iron, chimneyX, chimneyTop - 0.5, chimneyZ);
    add(group, gCone(0.19, 0.14, 10), iron, chimneyX, chimneyTop + 0.1, chimneyZ);
    addRoses(group, materials);
    // Windows sit on the wall's surface: 1.5 is half the width for the two ends, and 1.3 below is
    // half the depth for the back.
    for (const side of [1, 3])
      houseWindow(addSideGroup(group, side), materials, [0, 1.25, 1.5], [0.5, 0.62]);
    houseWindow(addSideGroup(group, 2), materials, [0, 1.25, 1.3], [0.6, 0.62]);
  },
};

/** Adds a climbing rose beside the cottage's door. */
function addRoses(group: Group, materials: HouseMaterials) {
  const { leaf, darkLeaf, pink, red } = mats();
  for (const x of [-1.28, -0.98])
    add(group, gCyl(0.02, 0.02, 1.4, 5), materials.wood, x, 1, 1.36, false);
  for (const y of [0.6, 1, 1.4]) {
    // A cylinder stands upright at first, so a quarter turn lays it across the two uprights. At
    // 0.5 long it reaches 0.1 past each of them.
    const bar = add(group, gCyl(0.02, 0.02, 0.5, 5), materials.wood, -1.13, y, 1.36, false);
    bar.rotation.z = Math.PI / 2;
  }
  // Leaf clumps as x, y and radius, from the ground up. They swing left and right across the
  // trellis and shrink from 0.2 to 0.1.
  [
    [-1.18, 0.34, 0.2],
    [-1.02, 0.55, 0.17],
    [-1.24, 0.78, 0.16],
    [-1.06, 0.98, 0.15],
    [-1.22, 1.2, 0.14],
    [-1.08, 1.42, 0.13],
    [-1.2, 1.6, 0.1],
  ].forEach(([roseX = 0, roseY = 0, radius = 0], i) => {
    add(group, gIco(radius, 1), i % 2 ? leaf : darkLeaf, roseX, roseY, 1.4, false);
    // The flower's z follows the clump's radius, so that it stays half sunk in the leaves: with
    // radius 0.2 it is about 0.19 from the clump's middle. Clumps 0, 3 and 6 get a red flower here
    // and a pink bud below; the others get the reverse.
    add(
      group,
      gIco(0.055, 0),
      i % 3 ? pink : red,
      roseX + 0.07,
      roseY + 0.05,
      1.4 + radius * 0.85,
      false,
    );
    add(
      group,
      gIco(0.045, 0),
      i % 3 ? red : pink,
      roseX - 0.08,
      roseY - 0.05,
      1.4 + radius * 0.8,
      false,
    );
  });
}

const midsizeHouse: HouseModel = {
  smokePoint: [1.4, 4.95, -0.7],
  build(group, materials, smokePoint) {
    const houseSize = { width: 4.9, height: 2.6, depth: 3.9 };
    // Half the depth is the front only because this house is centred on z = 0. For the same reason
    // `frontZ` also serves as the distance to the back wall below.
    const frontZ = houseSize.depth / 2;
    addStorey(group, materials, houseSize);
    addFoundationAndPosts(group, materials, houseSize);
    addGableRoof(group, materials, { span: 4.5, length: 5.6, height: 1.6, y: 2.6 });
    addChimney(group, materials, smokePoint, 1.8);
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, frontZ], [1, 1.8]);
    addAwning(group, materials, frontZ);
    for (const x of [-1.55, 1.55]) {
      houseWindow(group, materials, [x, 1.5, frontZ], [0.62, 0.9], { flowers: true });
    }
    addWallLamp(group, materials, [0.82, 1.9, frontZ]);
    addDoorStep(group, materials.stone, 1.5, frontZ, { depth: 0.4 });
    for (const side of [1, 3]) {
      const wall = addSideGroup(group, side);
      for (const x of [-0.85, 0.85])
        houseWindow(wall, materials, [x, 1.5, houseSize.width / 2], [0.6, 0.9]);
    }
    for (const x of [-1.2, 1.2])
      houseWindow(addSideGroup(group, 2), materials, [x, 1.5, frontZ], [0.7, 0.9]);
  },
};

/** Adds the small roof over the door, on two brackets. */
function addAwning(group: Group, materials: HouseMaterials, z: number) {
  // The quarter turn makes the ridge run out from the wall, with the gable to the front. The roof
  // is 0.72 long around z + 0.32, so its rear end goes 0.04 into the wall.
  const roof = addSideGroup(group, 3, 0, z + 0.32);
  // A prism's origin is a third of its height above its base: 0.42 / 3 = 0.14 puts the base at
  // 2.3, where the tiles start too.
  prismRoof(roof, 1.5, 0.72, 0.42, materials.roof, 2.3 + 0.14);
  tileGable(addGroup(roof, [0, 2.3, 0]), 1.5, 0.72, 0.42, materials.tiles);
  // This narrower prism fills the gable. It is 0.03 longer than the roof, so its face shows just
  // in front instead of flickering in the same plane; the roof already casts the shadow.
  prismRoof(roof, 1.2, 0.75, 0.32, materials.frame, 2.32 + 0.32 / 3).castShadow = false;
  for (const x of [-0.62, 0.62]) {
    // Tilted by 45 degrees, the bracket runs from the wall at height 1.86 up to the roof's base at
    // 2.3, about 0.46 in front of the wall.
    const bracket = add(group, gCyl(0.035, 0.035, 0.62, 6), materials.frame, x, 2.08, z + 0.24);
    bracket.rotation.x = Math.PI / 4;
  }
}

const bigHouse: HouseModel = {
  smokePoint: [2.1, 5.55, -1.4],
  build(group, materials, smokePoint) {
    const houseSize = { width: 6, height: 2.8, depth: 4, z: -0.5 };
    // The house is set back by 0.5 to make room for the porch, so its front is at -0.5 + 4 / 2.
    // Change this together with `houseSize`.
    const frontZ = 1.5;
    addStorey(group, materials, houseSize);
    addFoundationAndPosts(group, materials, houseSize);
    addGableRoof(group, materials, { span: 4.6, length: 6.6, height: 1.8, y: 2.8, z: houseSize.z });
    addDormer(group, materials);
    addChimney(group, materials, smokePoint, 2);
    addPorch(group, materials, {
      width: 5.2,
      postTopY: 2.25,
      depth: 1.3,
      wallZ: frontZ,
      postDistances: [0.85, 2.45],
      hasRails: true,
    });
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, frontZ], [1, 1.85]);
    // The step belongs at the porch's outer edge, not at the wall: 1.5 + 1.3 = 2.8.
    addDoorStep(group, materials.wood, 1.5, 2.8, { depth: 0.32 });
    for (const side of [-1, 1]) {
      houseWindow(group, materials, [1.6 * side, 1.5, frontZ], [0.66, 0.95], { flowers: true });
      houseWindow(group, materials, [2.55 * side, 1.5, frontZ], [0.28, 0.95], { shutters: false });
      addWallLamp(group, materials, [0.78 * side, 1.95, frontZ]);
      // The side group is centred on the set-back house, which keeps the two windows symmetrical
      // on the wall.
      const wall = addSideGroup(group, side, 0, houseSize.z);
      for (const x of [-0.95, 0.95]) houseWindow(wall, materials, [x, 1.55, 3], [0.7, 0.95]);
    }
    for (const x of [-1.8, 0, 1.8]) {
      houseWindow(addSideGroup(group, 2, 0, houseSize.z), materials, [x, 1.55, 2], [0.7, 0.95]);
    }
  },
};

/** Adds the dormer: a small gabled front with a window in the roof. */
function addDormer(group: Group, materials: HouseMaterials) {
  const dormerSize = { width: 1.15, height: 0.62, depth: 1.4 };
  // The dormer's front is at z = 0.25 + 0.7 = 0.95, where the main roof is about 3.47 high, so a
  // base at 3.4 is just sunk into the slope. Its own ridge, at 4.48, stays below the main one at
  // 4.6.
  const dormer = addGroup(group, [0, 3.4, 0.25]);
  addStorey(dormer, materials, dormerSize);
  // Shifted forward by 0.16, the roof overhangs the window by 0.17, and its rear end disappears in
  // the main roof.
  const roof = addSideGroup(dormer, 1, 0, 0.16);
  prismRoof(roof, 1.5, 1.42, 0.46, materials.roof, dormerSize.height + 0.46 / 3);
  tileGable(addGroup(roof, [0, dormerSize.height, 0]), 1.5, 1.42, 0.46, materials.tiles);
  prismRoof(roof, 1.2, 1.45, 0.36, materials.frame, dormerSize.height + 0.14).castShadow = false;
  houseWindow(dormer, materials, [0, 0.36, 0.7], [0.46, 0.34], { shutters: false });
}

const manor: HouseModel = {
  smokePoint: [2.4, 7.65, -1.7],
  build(group, materials, smokePoint) {
    // Height is left out because the storeys differ. They stack to 2.7 + 2.3 = 5, which the corner
    // posts and the roof's `y` must match.
    const houseSize = { width: 7, depth: 4.6, z: -0.5 };
    const frontZ = 1.8;
    addStorey(group, materials, { ...houseSize, height: 2.7 });
    addStorey(group, materials, { ...houseSize, height: 2.3, y: 2.7 });
    addFoundationAndPosts(group, materials, { ...houseSize, height: 5 });
    // A wooden band covers the joint between the storeys and stands out by 0.05 on each side.
    addBox(
      group,
      materials.wood,
      [houseSize.width + 0.1, 0.16, houseSize.depth + 0.1],
      [0, 2.7, houseSize.z],
    );
    addGableRoof(group, materials, { span: 5.4, length: 7.7, height: 2, y: 5, z: houseSize.z });
    addChimney(group, materials, smokePoint, 2.6, 0.7);
    addPorch(group, materials, {
      width: 6.2,
      postTopY: 2.5,
      depth: 1.3,
      wallZ: frontZ,
      postDistances: [1, 2.85],
      hasRails: false,
    });
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, frontZ], [1.1, 2]);
    // Again the porch's outer edge: 1.8 + 1.3.
    addDoorStep(group, materials.wood, 1.7, 3.1, { depth: 0.32 });
    houseWindow(group, materials, [0, 3.95, frontZ], [0.9, 1.1]);
    for (const side of [-1, 1]) {
      for (const x of [1.7, 2.75]) {
        houseWindow(group, materials, [x * side, 1.55, frontZ], [0.66, 1.1]);
        houseWindow(group, materials, [x * side, 3.95, frontZ], [0.66, 1.1]);
      }
      addWallLamp(group, materials, [0.95 * side, 1.95, frontZ]);
      addShrubPot(group, materials.darkRoof, [0.98 * side, PORCH_FLOOR_Y, frontZ + 0.35]);
      const wall = addSideGroup(group, side, 0, houseSize.z);
      for (const y of [1.55, 3.95]) {
        for (const x of [-1.1, 1.1]) houseWindow(wall, materials, [x, y, 3.5], [0.8, 1.1]);
      }
    }
    const backWall = addSideGroup(group, 2, 0, houseSize.z);
    for (const y of [1.55, 3.95]) {
      for (const x of [-2.2, 0, 2.2]) houseWindow(backWall, materials, [x, y, 2.3], [0.8, 1.1]);
    }
  },
};

/** Builders of the farm house, by its level. */
const HOUSE_MODELS = [null, cottage, midsizeHouse, bigHouse, manor];

/**
 * Builds the farm house of a level from 1 to 4. Its pieces aren't merged yet, so callers can add others first, such as
 * a garden.
 */
export function buildFarmHousePieces(level: number): Group {
  // Level 0 finds null and a level above 4 or a fraction finds undefined, so one check rejects
  // them all.
  const house = HOUSE_MODELS[level];
  const style = HOUSE_STYLE[level];
  if (!house || !style) throw new Error(`Não há casa de nível ${level}`);
  const group = new Group();
  house.build(group, houseMaterials(style), house.smokePoint);
  // This is the model's own array, not a copy: changing it in place would move the chimney of
  // every house of this level built later.
  group.userData.chimney = house.smokePoint;
  return group;
}

/** Returns the farm house of a level from 1 to 4; `userData.chimney` is the point where smoke leaves. */
export const buildFarmHouse = (level: number): Group =>
  blRig(`casa ${level}`, () => buildFarmHousePieces(level));
