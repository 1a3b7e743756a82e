import type { Group } from 'three';
import { addGroup } from '../engine/core/meshes';
import { gCyl } from '../engine/core/shapes';
import { addIcons } from '../engine/icons/factory';
import { bowlIcon } from '../engine/icons/food';
import {
  addPart,
  evenAngles,
  horizontalTorus,
  plainIcon,
  unitSphere,
} from '../engine/icons/shaping';
import { buildFish } from '../engine/models/fish';
import { fruitMesh } from '../engine/models/fruit';
import { smooth } from '../engine/models/palette';
import { RECIPES } from '../farm/interior/recipes';
import { ITEMS } from '../farm/items';
import { FISH } from './fishing/fish';
import { FRUITS } from './orchard/trees';

// Dishes cooked with fish, honey and fruit.

const sellHint = 'Prato para vender';
const dishDefaults = { isFood: true, backpackTab: 'pratos', description: sellHint } as const;

ITEMS.moqueca = {
  ...dishDefaults,
  name: 'Moqueca',
  sell: 110,
  healAmount: 60,
  orderAmountRange: [1, 2],
  buff: ['vida', 180],
};
ITEMS.peixefrito = {
  ...dishDefaults,
  name: 'Peixe frito',
  sell: 150,
  healAmount: 35,
  orderAmountRange: [1, 3],
  buff: ['trabalho', 120],
};
ITEMS.bolo_mel = {
  ...dishDefaults,
  name: 'Bolo de mel',
  sell: 210,
  healAmount: 50,
  buff: ['rapido', 150],
};
ITEMS.suco = { ...dishDefaults, name: 'Suco de laranja', sell: 80, healAmount: 22 };
ITEMS.salada = { ...dishDefaults, name: 'Salada de frutas', sell: 120, healAmount: 35 };

RECIPES.moqueca = { ingredients: { peixe: 2, tomate: 1 }, cookingTime: 45 };
RECIPES.peixefrito = { ingredients: { peixe: 1, fuba: 1 }, cookingTime: 25 };
RECIPES.suco = { ingredients: { laranja: 3 }, cookingTime: 20 };
RECIPES.salada = { ingredients: { laranja: 1, manga: 1, caju: 1 }, cookingTime: 30 };
RECIPES.bolo_mel = { ingredients: { mel: 2, ovo: 2, milho: 1 }, cookingTime: 45 };

// --- icons ---

const fishLook = (item: keyof typeof FISH) => FISH[item] ?? { color: 0x8a9c8e, finColor: 0x6b7c70 };

const moquecaIcon = () =>
  bowlIcon(0xe8762b, (group) => {
    const fish = buildFish(fishLook('tilapia'));
    fish.scale.setScalar(0.46);
    fish.position.set(0.02, 0.44, 0.02);
    fish.rotation.set(0.7, 0.5, 0.15);
    group.add(fish);
    for (const [i, angle] of evenAngles(5, 0.4).entries()) {
      const color = i % 2 ? 0xd2493f : 0x5fae3c;
      addPart(
        group,
        unitSphere(),
        smooth(color),
        [Math.cos(angle) * 0.33, 0.36, Math.sin(angle) * 0.33],
        [0.07, 0.04, 0.07],
      );
    }
  });

const friedFishIcon = () =>
  plainIcon((group) => {
    addPart(group, gCyl(0.6, 0.5, 0.06, 28), smooth(0xf2ead8), [0, 0.03, 0]);
    addPart(group, horizontalTorus(0.04), smooth(0x5bb4dd), [0, 0.06, 0], 0.54);
    for (const [i, angle] of [0.3, -0.35].entries()) {
      const fish = buildFish({ color: 0xd9952e, finColor: 0xb5701c });
      fish.scale.setScalar(0.5);
      fish.position.set(0, 0.2 + 0.12 * i, i ? -0.08 : 0.1);
      fish.rotation.set(1.2, angle, 0);
      group.add(fish);
    }
    addPart(group, unitSphere(), smooth(0xf2d94a), [0.36, 0.14, 0.3], [0.13, 0.09, 0.13]);
  });

const honeyCakeIcon = () =>
  plainIcon((group) => {
    addPart(group, gCyl(0.5, 0.52, 0.36, 28), smooth(0xb97a35), [0, 0.18, 0]);
    const honey = smooth(0xf0ac22, { roughness: 0.2 });
    addPart(group, gCyl(0.51, 0.5, 0.07, 28), honey, [0, 0.38, 0]);
    for (const [i, angle] of evenAngles(9).entries()) {
      const length = 0.08 + 0.05 * (i % 3);
      addPart(
        group,
        unitSphere(),
        honey,
        [Math.cos(angle) * 0.5, 0.36 - length * 0.6, Math.sin(angle) * 0.5],
        [0.06, length, 0.06],
      );
    }
    for (const angle of evenAngles(6)) {
      addPart(
        group,
        unitSphere(),
        smooth(0xfff4dc),
        [Math.cos(angle) * 0.3, 0.45, Math.sin(angle) * 0.3],
        0.06,
      );
    }
  });

const juiceIcon = () =>
  plainIcon((group) => {
    const glass = smooth(0xffffff, { transparent: true, opacity: 0.45 });
    addPart(group, gCyl(0.29, 0.24, 0.62, 14), smooth(0xf5a623), [0, 0.33, 0]);
    addPart(group, gCyl(0.32, 0.26, 0.8, 14), glass, [0, 0.4, 0]);
    addPart(group, gCyl(0.03, 0.03, 0.7, 8), smooth(0xe5394a), [0.12, 0.7, 0], 1, [0, 0, -0.3]);
  });

const addFruits = (group: Group) => {
  for (const [item, x, z] of [
    ['laranja', -0.12, 0.05],
    ['manga', 0.12, -0.06],
    ['caju', 0, 0.14],
  ] as const) {
    const fruit = FRUITS[item];
    if (!fruit) continue;
    const holder = addGroup(group, [x, 0.42, z], undefined, 0.9);
    holder.add(fruitMesh({ fruitKind: item, ...fruit }));
  }
};

addIcons(() => [
  ['moqueca', moquecaIcon],
  ['peixefrito', friedFishIcon],
  ['bolo_mel', honeyCakeIcon],
  ['suco', juiceIcon, [0.3, 0.35, 1]],
  ['salada', () => bowlIcon(0xf6e7c8, addFruits)],
]);
