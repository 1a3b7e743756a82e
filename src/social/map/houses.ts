import { Box3, Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gBox, gCone, gCyl, gIco } from '../../engine/core/shapes';
import { buildFarmHousePieces } from '../../engine/models/farm-house';
import { mats, sharedMaterials } from '../../engine/models/palette';
import { buildCastle } from './castle';
import { type FarmModel, mergeGeometry, prepareForMap } from './shape';

// Models of the farms on the map, one for each level of the owner's house. Farms of higher levels have more around the
// house, such as garden beds, a fence and lamp posts. The house stands at the origin and faces the trail at z = 9.4.

/** Index of the developer's castle in `farmModels`. */
export const CASTLE_LEVEL = 5;

const materials = sharedMaterials({
  soil: [0x7a5434],
  rim: [0x9a6a3a],
  fence: [0xa8744a],
  post: [0x3f6fb8],
  lamp: [0xffe08a, { emissive: 0xffe08a, emissiveIntensity: 0.6 }],
  iron: [0x3a3f48],
  cabbage: [0x8ccf5a],
  cloth: [0xd9564a],
});

/** The farm models by level; index 0 is empty. */
export const farmModels = once((): (FarmModel | null)[] => [
  null,
  ...[1, 2, 3, 4].map(buildFarmModel),
  buildCastle(),
]);

function buildFarmModel(level: number): FarmModel {
  const house = buildFarmHousePieces(level);
  const namePlateY = new Box3().setFromObject(house).max.y + 0.3;
  const lot = new Group().add(house);
  addLetterBox(lot);
  if (level === 1) addWoodpile(lot);
  if (level > 1) addGarden(lot, -3.9, 3.2, mats().carrot);
  if (level > 2) addGarden(lot, 4.1, 4, mats().red);
  if (level > 3) {
    for (const [startX, endX] of [
      [-6.2, -1.2],
      [1.9, 6.2],
    ] as const)
      addFence(lot, [startX, 6.4], [endX, 6.4]);
    for (const x of [-6.2, 6.2]) addFence(lot, [x, -3.5], [x, 6.4]);
    for (const x of [-1.7, 1.7]) addLampPost(lot, x, 6.4);
  }
  return {
    geometry: prepareForMap(mergeGeometry(lot)),
    namePlateY,
    namePlateX: 0,
    namePlateZ: 0,
  };
}

function addLetterBox(lot: Group) {
  add(lot, gBox(0.14, 1.1, 0.14), materials().rim, 1.4, 0.55, 6.2);
  add(lot, gBox(0.55, 0.38, 0.34), materials().post, 1.4, 1.2, 6.2);
}

/** Adds firewood, and the block for splitting it. */
function addWoodpile(lot: Group) {
  const pile = addGroup(lot, [-3.1, 0, 0.6]);
  for (const [x, y] of [
    [-0.5, 0.2],
    [0, 0.2],
    [0.5, 0.2],
    [-0.25, 0.58],
    [0.25, 0.58],
    [0, 0.95],
  ]) {
    add(pile, gCyl(0.24, 0.24, 1.3, 7), mats().plank, x, y).rotation.x = Math.PI / 2;
  }
  add(lot, gCyl(0.35, 0.4, 0.5, 8), mats().wood, -2.9, 0.25, 2.6);
}

/** Adds a garden bed of two rows with a wooden rim. */
function addGarden(
  lot: Group,
  x: number,
  z: number,
  fruitMaterial: ReturnType<typeof mats>['carrot'],
) {
  const gardenBed = addGroup(lot, [x, 0, z]);
  add(gardenBed, gBox(2.9, 0.24, 1.9), materials().rim, 0, 0.12);
  add(gardenBed, gBox(2.6, 0.1, 1.6), materials().soil, 0, 0.24);
  for (const rowZ of [-0.4, 0.4]) {
    for (const plantX of [-1, -0.34, 0.34, 1]) {
      add(gardenBed, gIco(0.27, 0), materials().cabbage, plantX, 0.42, rowZ);
      add(gardenBed, gIco(0.13, 0), fruitMaterial, plantX + 0.12, 0.62, rowZ + 0.12);
    }
  }
}

type Corner = readonly [x: number, z: number];

function addFence(lot: Group, [startX, startZ]: Corner, [endX, endZ]: Corner) {
  const length = Math.hypot(endX - startX, endZ - startZ);
  const fenceGroup = addGroup(
    lot,
    [(startX + endX) / 2, 0, (startZ + endZ) / 2],
    [0, Math.atan2(startZ - endZ, endX - startX), 0],
  );
  const gapCount = Math.max(1, Math.round(length / 1.3));
  for (let i = 0; i <= gapCount; i++) {
    add(fenceGroup, gBox(0.16, 0.95, 0.16), materials().fence, (i / gapCount - 0.5) * length, 0.47);
  }
  for (const y of [0.38, 0.72]) add(fenceGroup, gBox(length, 0.1, 0.09), materials().fence, 0, y);
}

function addLampPost(lot: Group, x: number, z: number) {
  add(lot, gCyl(0.08, 0.11, 2.2, 6), materials().iron, x, 1.1, z);
  add(lot, gIco(0.24, 1), materials().lamp, x, 2.35, z);
  add(lot, gCone(0.3, 0.22, 6), materials().iron, x, 2.62, z);
}
