import { Box3, Group, type Material } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { sharedMaterials } from '../../engine/models/palette';
import { type FarmModel, mergeGeometry, prepareForMap } from './shape';

const materials = sharedMaterials({
  wall: [0xf4ecd8],
  stone: [0xcfc6b4],
  roof: [0x3f6fc4],
  gold: [0xf2c14a, { emissive: 0xf2c14a, emissiveIntensity: 0.3 }],
  glass: [0xffe08a, { emissive: 0xffe08a, emissiveIntensity: 0.5 }],
  dark: [0x5a3d2a],
  red: [0xd2493f],
  leaf: [0x4f9a36],
  pink: [0xf2a7c0],
  water: [0x6fc4ec],
});

/** Scale that makes the castle as large as the largest farm house. */
const CASTLE_SCALE = 1.15;

/** Builds the farm of the game's developer: a small castle on a normal lot. */
export function buildCastle(): FarmModel {
  const lot = new Group();
  const house = addGroup(lot, undefined, undefined, CASTLE_SCALE);
  addHall(house);
  addBigTower(house);
  addSmallTower(house);
  const namePlateY = new Box3().setFromObject(house).max.y + 0.9;
  addYard(lot);
  return {
    geometry: prepareForMap(mergeGeometry(lot)),
    namePlateY,
    namePlateX: -2.75 * CASTLE_SCALE,
    namePlateZ: -1.5 * CASTLE_SCALE,
  };
}

function addHall(group: Group) {
  const { wall, stone, roof, gold, glass, dark, leaf } = materials();
  add(group, gBox(5.7, 0.5, 4.3), stone, 0, 0.25);
  add(group, gBox(5.4, 3, 4), wall, 0, 1.5);
  add(group, gBox(5.56, 0.2, 4.16), gold, 0, 2.95);
  const hallRoof = add(group, gCone(4.1, 2.3, 4), roof, 0, 4.2);
  hallRoof.rotation.y = Math.PI / 4;
  add(group, gIco(0.3, 1), gold, 0, 5.5);
  add(group, gBox(1.5, 2.1, 0.12), gold, 0, 1.05, 2.03);
  add(group, gBox(1.2, 1.9, 0.16), dark, 0, 0.95, 2.05);
  addStar(group, 0.36, 0, 2.45, 2.1);
  for (const side of [-1, 1]) {
    add(group, gBox(0.86, 1.2, 0.1), dark, 1.75 * side, 1.7, 2.02);
    add(group, gBox(0.66, 1, 0.14), glass, 1.75 * side, 1.7, 2.03);
    add(group, gCyl(0.28, 0.2, 0.4, 8), stone, 1.1 * side, 0.2, 2.5);
    add(group, gIco(0.36, 1), leaf, 1.1 * side, 0.65, 2.5);
  }
}

/** Adds battlements around the top of a tower. */
function addBattlements(
  group: Group,
  material: Material,
  radius: number,
  y: number,
  count: number,
) {
  for (let i = 0; i < count; i++) {
    const angle = (i / count) * Math.PI * 2;
    const tooth = add(
      group,
      gBox(0.5, 0.5, 0.3),
      material,
      radius * Math.sin(angle),
      y,
      radius * Math.cos(angle),
    );
    tooth.rotation.y = angle;
  }
}

function addBigTower(group: Group) {
  const { wall, stone, roof, gold, glass, dark } = materials();
  const tower = addGroup(group, [-2.75, 0, -1.5]);
  add(tower, gCyl(1.5, 1.65, 0.6, 14), stone, 0, 0.3);
  add(tower, gCyl(1.45, 1.45, 5.8, 14), wall, 0, 2.9);
  add(tower, gCyl(1.66, 1.5, 0.4, 14), stone, 0, 5.8);
  addBattlements(tower, stone, 1.5, 6.2, 8);
  add(tower, gCone(1.45, 2.6, 10), roof, 0, 7.3);
  add(tower, gCyl(0.07, 0.07, 1.4, 5), gold, 0, 9);
  addStar(tower, 0.7, 0, 9.85, 0);
  for (const y of [3, 4.8]) {
    add(tower, gBox(0.62, 0.95, 0.2), dark, 0, y, 1.38);
    add(tower, gBox(0.44, 0.77, 0.24), glass, 0, y, 1.4);
  }
}

function addSmallTower(group: Group) {
  const { wall, stone, roof, red, gold, glass } = materials();
  const tower = addGroup(group, [3, 0, 1]);
  add(tower, gCyl(1, 1, 3.7, 12), wall, 0, 1.85);
  add(tower, gCyl(1.14, 1, 0.3, 12), stone, 0, 3.7);
  add(tower, gCone(1.25, 1.9, 10), roof, 0, 4.8);
  add(tower, gBox(0.46, 0.8, 0.2), glass, 0, 2.3, 0.95);
  add(tower, gCyl(0.05, 0.05, 1.5, 5), gold, 0, 6.2);
  add(tower, gBox(0.9, 0.5, 0.08), red, 0.48, 6.6, 0);
}

/** Adds a five-pointed star that faces the viewer. */
function addStar(group: Group, radius: number, x: number, y: number, z: number) {
  const star = addGroup(group, [x, y, z]);
  for (let i = 0; i < 5; i++) {
    const angle = (i / 5) * Math.PI * 2;
    const ray = add(
      star,
      gCone(0.42 * radius, radius, 4),
      materials().gold,
      0.5 * radius * Math.sin(angle),
      0.5 * radius * Math.cos(angle),
    );
    ray.rotation.z = -angle;
    ray.scale.z = 0.5;
  }
}

function addYard(lot: Group) {
  const { wall, stone, red, gold, glass, leaf, pink, water } = materials();
  add(lot, gCyl(6.3, 6.3, 0.08, 28), stone, 0, 0.04, 1.2, false);
  add(lot, gCyl(3, 3, 0.1, 24), wall, 0, 0.07, 4, false);
  add(lot, gBox(1.7, 0.08, 4.6), gold, 0, 0.12, 4.7, false);
  add(lot, gBox(1.36, 0.08, 4.6), red, 0, 0.15, 4.7, false);

  const fountain = addGroup(lot, [-3.4, 0, 4.3]);
  add(fountain, gCyl(1.15, 1.25, 0.5, 14), stone, 0, 0.25);
  add(fountain, gCyl(0.95, 0.95, 0.1, 14), water, 0, 0.5);
  add(fountain, gCyl(0.16, 0.22, 1.2, 8), stone, 0, 0.7);
  add(fountain, gCyl(0.55, 0.2, 0.25, 12), stone, 0, 1.3);
  add(fountain, gIco(0.3, 1), water, 0, 1.5);

  const flowers = addGroup(lot, [3.5, 0, 4.4]);
  add(flowers, torusGeometry(0.95, 0.16, 16), stone, 0, 0.14).rotation.x = Math.PI / 2;
  for (let i = 0; i < 9; i++) {
    const angle = i * 2.4;
    const radius = 0.28 * Math.sqrt(i);
    add(flowers, gIco(0.24, 0), leaf, radius * Math.cos(angle), 0.22, radius * Math.sin(angle));
    add(
      flowers,
      gIco(0.15, 0),
      i % 2 ? pink : red,
      radius * Math.cos(angle),
      0.46,
      radius * Math.sin(angle),
    );
  }

  for (const side of [-1, 1]) {
    add(lot, gBox(4.6, 0.7, 0.36), wall, 3.9 * side, 0.35, 6.6);
    add(lot, gBox(0.36, 0.7, 9.6), wall, 6.3 * side, 0.35, 1.8);
    add(lot, gBox(0.66, 1.2, 0.66), stone, 6.3 * side, 0.6, 6.6);
    add(lot, gIco(0.32, 1), gold, 6.3 * side, 1.45, 6.6);
    add(lot, gBox(0.66, 1.8, 0.66), stone, 1.8 * side, 0.9, 6.6);
    add(lot, gIco(0.3, 1), glass, 1.8 * side, 2.05, 6.6);
  }
}
