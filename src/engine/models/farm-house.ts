import { Group } from 'three';
import { add, addGroup, stdMat, type Vec3 } from '../core/meshes';
import { gCone, gCyl, gIco } from '../core/shapes';
import {
  addBox,
  addChimney,
  addFoundationAndPosts,
  addGable,
  addHouseDoor,
  addPorch,
  addShrubPot,
  addSideGroup,
  addStep,
  addStorey,
  addWallLamp,
  type HouseMats,
  type HouseStyle,
  houseMats,
  houseWindow,
  PORCH_FLOOR_Y,
} from './farm-house-parts';
import { blRig } from './merge';
import { mats } from './palette';
import { prismRoof, tileGable } from './roofs';

/** Colours of the farm house, by its level; levels begin at 1. */
const HOUSE_STYLE: readonly (HouseStyle | null)[] = [
  null,
  {
    wall: 0xf3e3c3,
    roof: 0xb8432f,
    frame: 0xfaf6ec,
    shutter: 0x5c9a5a,
    door: 0x7a4a2a,
    siding: 'h',
  },
  {
    wall: 0xf6ecd8,
    roof: 0xb5402e,
    frame: 0xffffff,
    shutter: 0x3f6fa8,
    door: 0x6b3f22,
    siding: 'h',
  },
  {
    wall: 0xf4e3b0,
    roof: 0x9e3a2c,
    frame: 0xffffff,
    shutter: 0x4f8a8a,
    door: 0x5e8a4a,
    siding: 'h',
  },
  {
    wall: 0xf7f5ef,
    roof: 0x474c57,
    frame: 0x2f3238,
    door: 0x2f3238,
    wood: 0xa8754a,
    siding: 'v',
  },
];

interface HouseModel {
  /** where smoke leaves the chimney */
  smoke: Vec3;
  build(group: Group, materials: HouseMats, smoke: Vec3): void;
}

const cottage: HouseModel = {
  smoke: [-0.9, 3.3, -0.5],
  build(group, materials, [cx, top, cz]) {
    const body = { w: 3, h: 2, d: 2.6 };
    addStorey(group, materials, body);
    addFoundationAndPosts(group, materials, body);
    addGable(group, materials, { span: 3.3, len: 3.6, h: 1.15, y: 2 });
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, 1.3], [0.75, 1.45]);
    houseWindow(group, materials, [0.94, 1.25, 1.3], [0.42, 0.62], { flowers: true });
    addWallLamp(group, materials, [-0.62, 1.5, 1.3]);
    addStep(group, materials.wood, 1.05, 1.3);
    const iron = stdMat(0x55504a, { roughness: 0.6 });
    add(group, gCyl(0.09, 0.09, 1, 10), iron, cx, top - 0.5, cz);
    add(group, gCone(0.19, 0.14, 10), iron, cx, top + 0.1, cz);
    addRoses(group, materials);
    for (const side of [1, 3])
      houseWindow(addSideGroup(group, side), materials, [0, 1.25, 1.5], [0.5, 0.62]);
    houseWindow(addSideGroup(group, 2), materials, [0, 1.25, 1.3], [0.6, 0.62]);
  },
};

/** Adds a climbing rose beside the cottage's door. */
function addRoses(group: Group, materials: HouseMats) {
  const { leaf, leafD, pink, red } = mats();
  for (const x of [-1.28, -0.98])
    add(group, gCyl(0.02, 0.02, 1.4, 5), materials.wood, x, 1, 1.36, false);
  for (const y of [0.6, 1, 1.4]) {
    const bar = add(group, gCyl(0.02, 0.02, 0.5, 5), materials.wood, -1.13, y, 1.36, false);
    bar.rotation.z = Math.PI / 2;
  }
  [
    [-1.18, 0.34, 0.2],
    [-1.02, 0.55, 0.17],
    [-1.24, 0.78, 0.16],
    [-1.06, 0.98, 0.15],
    [-1.22, 1.2, 0.14],
    [-1.08, 1.42, 0.13],
    [-1.2, 1.6, 0.1],
  ].forEach(([x = 0, y = 0, r = 0], i) => {
    add(group, gIco(r, 1), i % 2 ? leaf : leafD, x, y, 1.4, false);
    add(group, gIco(0.055, 0), i % 3 ? pink : red, x + 0.07, y + 0.05, 1.4 + r * 0.85, false);
    add(group, gIco(0.045, 0), i % 3 ? red : pink, x - 0.08, y - 0.05, 1.4 + r * 0.8, false);
  });
}

const farmHouse: HouseModel = {
  smoke: [1.4, 4.95, -0.7],
  build(group, materials, smoke) {
    const body = { w: 4.9, h: 2.6, d: 3.9 };
    const z = body.d / 2;
    addStorey(group, materials, body);
    addFoundationAndPosts(group, materials, body);
    addGable(group, materials, { span: 4.5, len: 5.6, h: 1.6, y: 2.6 });
    addChimney(group, materials, smoke, 1.8);
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, z], [1, 1.8]);
    addAwning(group, materials, z);
    for (const x of [-1.55, 1.55]) {
      houseWindow(group, materials, [x, 1.5, z], [0.62, 0.9], { flowers: true });
    }
    addWallLamp(group, materials, [0.82, 1.9, z]);
    addStep(group, materials.stone, 1.5, z, { d: 0.4 });
    for (const side of [1, 3]) {
      const wall = addSideGroup(group, side);
      for (const x of [-0.85, 0.85]) houseWindow(wall, materials, [x, 1.5, body.w / 2], [0.6, 0.9]);
    }
    for (const x of [-1.2, 1.2])
      houseWindow(addSideGroup(group, 2), materials, [x, 1.5, z], [0.7, 0.9]);
  },
};

/** Adds the small roof over the door, on two brackets. */
function addAwning(group: Group, materials: HouseMats, z: number) {
  const roof = addSideGroup(group, 3, 0, z + 0.32);
  prismRoof(roof, 1.5, 0.72, 0.42, materials.roof, 2.3 + 0.14);
  tileGable(addGroup(roof, [0, 2.3, 0]), 1.5, 0.72, 0.42, materials.tiles);
  prismRoof(roof, 1.2, 0.75, 0.32, materials.frame, 2.32 + 0.32 / 3).castShadow = false;
  for (const x of [-0.62, 0.62]) {
    const bracket = add(group, gCyl(0.035, 0.035, 0.62, 6), materials.frame, x, 2.08, z + 0.24);
    bracket.rotation.x = Math.PI / 4;
  }
}

const bigHouse: HouseModel = {
  smoke: [2.1, 5.55, -1.4],
  build(group, materials, smoke) {
    const body = { w: 6, h: 2.8, d: 4, z: -0.5 };
    const z = 1.5;
    addStorey(group, materials, body);
    addFoundationAndPosts(group, materials, body);
    addGable(group, materials, { span: 4.6, len: 6.6, h: 1.8, y: 2.8, z: body.z });
    addDormer(group, materials);
    addChimney(group, materials, smoke, 2);
    addPorch(group, materials, {
      w: 5.2,
      h: 2.25,
      depth: 1.3,
      z,
      posts: [0.85, 2.45],
      rails: true,
    });
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, z], [1, 1.85]);
    addStep(group, materials.wood, 1.5, 2.8, { d: 0.32 });
    for (const side of [-1, 1]) {
      houseWindow(group, materials, [1.6 * side, 1.5, z], [0.66, 0.95], { flowers: true });
      houseWindow(group, materials, [2.55 * side, 1.5, z], [0.28, 0.95], { shutters: false });
      addWallLamp(group, materials, [0.78 * side, 1.95, z]);
      const wall = addSideGroup(group, side, 0, body.z);
      for (const x of [-0.95, 0.95]) houseWindow(wall, materials, [x, 1.55, 3], [0.7, 0.95]);
    }
    for (const x of [-1.8, 0, 1.8]) {
      houseWindow(addSideGroup(group, 2, 0, body.z), materials, [x, 1.55, 2], [0.7, 0.95]);
    }
  },
};

/** Adds the dormer: a small gabled front with a window in the roof. */
function addDormer(group: Group, materials: HouseMats) {
  const walls = { w: 1.15, h: 0.62, d: 1.4 };
  const house = addGroup(group, [0, 3.4, 0.25]);
  addStorey(house, materials, walls);
  const roof = addSideGroup(house, 1, 0, 0.16);
  prismRoof(roof, 1.5, 1.42, 0.46, materials.roof, walls.h + 0.46 / 3);
  tileGable(addGroup(roof, [0, walls.h, 0]), 1.5, 1.42, 0.46, materials.tiles);
  prismRoof(roof, 1.2, 1.45, 0.36, materials.frame, walls.h + 0.14).castShadow = false;
  houseWindow(house, materials, [0, 0.36, 0.7], [0.46, 0.34], { shutters: false });
}

const manor: HouseModel = {
  smoke: [2.4, 7.65, -1.7],
  build(group, materials, smoke) {
    const plan = { w: 7, d: 4.6, z: -0.5 };
    const z = 1.8;
    addStorey(group, materials, { ...plan, h: 2.7 });
    addStorey(group, materials, { ...plan, h: 2.3, y: 2.7 });
    addFoundationAndPosts(group, materials, { ...plan, h: 5 });
    addBox(group, materials.wood, [plan.w + 0.1, 0.16, plan.d + 0.1], [0, 2.7, plan.z]);
    addGable(group, materials, { span: 5.4, len: 7.7, h: 2, y: 5, z: plan.z });
    addChimney(group, materials, smoke, 2.6, 0.7);
    addPorch(group, materials, { w: 6.2, h: 2.5, depth: 1.3, z, posts: [1, 2.85], rails: false });
    addHouseDoor(group, materials, [0, PORCH_FLOOR_Y, z], [1.1, 2]);
    addStep(group, materials.wood, 1.7, 3.1, { d: 0.32 });
    houseWindow(group, materials, [0, 3.95, z], [0.9, 1.1]);
    for (const side of [-1, 1]) {
      for (const x of [1.7, 2.75]) {
        houseWindow(group, materials, [x * side, 1.55, z], [0.66, 1.1]);
        houseWindow(group, materials, [x * side, 3.95, z], [0.66, 1.1]);
      }
      addWallLamp(group, materials, [0.95 * side, 1.95, z]);
      addShrubPot(group, materials.dark, [0.98 * side, PORCH_FLOOR_Y, z + 0.35]);
      const wall = addSideGroup(group, side, 0, plan.z);
      for (const y of [1.55, 3.95]) {
        for (const x of [-1.1, 1.1]) houseWindow(wall, materials, [x, y, 3.5], [0.8, 1.1]);
      }
    }
    const back = addSideGroup(group, 2, 0, plan.z);
    for (const y of [1.55, 3.95]) {
      for (const x of [-2.2, 0, 2.2]) houseWindow(back, materials, [x, y, 2.3], [0.8, 1.1]);
    }
  },
};

/** Builders of the farm house, by its level. */
const HOUSE_MODELS = [null, cottage, farmHouse, bigHouse, manor];

/** Builds the farm house of a level from 1 to 4 in separate pieces, for callers that merge it with other things. */
export function farmHousePieces(level: number): Group {
  const house = HOUSE_MODELS[level];
  const style = HOUSE_STYLE[level];
  if (!house || !style) throw new Error(`Não há casa de nível ${level}`);
  const group = new Group();
  house.build(group, houseMats(style), house.smoke);
  group.userData.chimney = house.smoke;
  return group;
}

/** Returns the farm house of a level from 1 to 4; `userData.chimney` is the point where smoke leaves. */
export const buildFarmHouse = (level: number): Group =>
  blRig(`casa ${level}`, () => farmHousePieces(level));
