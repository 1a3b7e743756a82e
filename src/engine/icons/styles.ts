import type { Object3D } from 'three';
import type { Vec3 } from '../core/meshes';
import { buildFarmer } from '../models/farmer';
import { headModel } from '../models/head';
import { BEARD_TYPES, BOTTOM_TYPES, HAIR_TYPES, HAT_TYPES } from '../models/look';
import type { IconRecipe } from './recipe';

const styleRecipes = (
  kind: string,
  choices: typeof HAT_TYPES,
  build: (id: string) => Object3D,
  view: Vec3,
  distanceFactor: number,
) => choices.map(([id]): IconRecipe => [`${kind}_${id}`, () => build(id), view, distanceFactor]);

/** Icons for the character creator: one for each hat, haircut, beard and style of trousers or skirt. */
export const STYLE_ICONS: readonly IconRecipe[] = [
  ...styleRecipes('hat', HAT_TYPES, (hat) => headModel({ hat }), [0.55, 0.3, 1], 0.74),
  ...styleRecipes('hair', HAIR_TYPES, buildHaircut, [0.9, 0.25, 1], 0.77),
  ...styleRecipes('beard', BEARD_TYPES, buildBeardedHead, [0.35, 0.05, 1], 0.7),
  ...styleRecipes('bottom', BOTTOM_TYPES, buildDressedFarmer, [0.45, 0.15, 1], 0.88),
];

function buildHaircut(hairStyle: string) {
  const head = headModel({ hat: 'nada', hairS: hairStyle });
  // the ponytail hangs behind the head, so the head is turned to show it
  if (hairStyle === 'rabo') head.rotation.y = -0.75;
  return head;
}

function buildBeardedHead(beard: string) {
  return headModel({ hat: 'nada', beard });
}

function buildDressedFarmer(bottom: string) {
  return buildFarmer({ hat: 'nada', shirt: 0xf2efe6, bottom }, { tools: false }).root;
}
