import { Group } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gCyl, gIco } from '../core/shapes';
import { blRig } from './merge';
import { lighter, smooth } from './palette';

/** How a fruit and its tree look. `fruitKind` decides the fruit's shape. */
export interface FruitLook {
  fruitKind: string;
  color: number;
  leafColor: number;
}

/** Builds one fruit, with its origin in the middle. */
export function fruitMesh({ fruitKind, color }: FruitLook): Group {
  const fruit = new Group();
  const skin = smooth(color, { roughness: 0.45 });
  if (fruitKind === 'manga') add(fruit, gIco(0.14, 2), skin).scale.set(0.85, 1.25, 0.95);
  else if (fruitKind === 'caju') {
    add(fruit, gIco(0.13, 2), skin).scale.set(0.9, 1.25, 0.9);
    add(fruit, gIco(0.06, 1), smooth(0x9c8a5a), 0, -0.18).scale.set(1.3, 0.8, 1);
  } else add(fruit, gIco(0.13, 2), skin);
  return fruit;
}

/** Returns the model of a grown fruit tree. The caller hides the group `fruits` while the tree bears none. */
export const buildFruitTree = (look: FruitLook) =>
  blRig(`fruteira ${look.fruitKind}`, () => buildFruitTreePieces(look));

function buildFruitTreePieces(look: FruitLook) {
  const group = new Group();
  const leafSettings = { roughness: 0.85, userData: { isTreetop: true } };
  const leaf = smooth(look.leafColor, leafSettings);
  const lightLeaf = smooth(lighter(look.leafColor, 0.12), leafSettings);
  add(group, gCyl(0.11, 0.17, 1.3, 8), stdMat(0x7a5232), 0, 0.65);
  add(group, gIco(0.78, 2), leaf, 0, 1.75).scale.set(1, 0.85, 1);
  add(group, gIco(0.52, 2), lightLeaf, 0.45, 1.55, 0.25);
  add(group, gIco(0.5, 2), lightLeaf, -0.42, 1.6, -0.2);
  const fruits = addGroup(group);
  for (let i = 0; i < 8; i++) {
    const angle = (i / 8) * Math.PI * 2 + 0.3;
    const radius = 0.9 - 0.06 * (i % 3);
    const fruit = fruitMesh(look);
    fruit.position.set(Math.cos(angle) * radius, 1.35 + 0.24 * (i % 3), Math.sin(angle) * radius);
    fruits.add(fruit);
  }
  return { group, fruits };
}

/** Builds two fruits for an icon. */
export function buildFruitIcon(look: FruitLook): Group {
  const group = new Group();
  const front = fruitMesh(look);
  const back = fruitMesh(look);
  front.scale.setScalar(2.6);
  back.scale.setScalar(2.1);
  back.position.set(0.42, -0.12, 0.2);
  group.add(front, back);
  return group;
}
