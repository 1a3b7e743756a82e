import { Group } from 'three';
import { addGroup } from '../../engine/core/meshes';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { addIcons } from '../../engine/icons/factory';
import { addPart, horizontalTorus, unitSphere } from '../../engine/icons/shaping';
import { smooth } from '../../engine/models/palette';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../../farm/bag';
import { ITEMS, itemName } from '../../farm/items';
import { toast } from '../../farm/page';

// Items that belong to missions. They can't be sold.

const missionItemFields = { sell: 0, backpackTab: 'materiais', isPersonal: true } as const;
ITEMS.chave_velha = {
  name: 'Chave velha',
  description: 'Abre a porta velha do bosque, ao norte da fazenda',
  ...missionItemFields,
};
ITEMS.carta_vovo = {
  name: 'Carta do vovô',
  description: 'Uma carta antiga do baú do bosque. O Tonico vai querer ler',
  ...missionItemFields,
};

ITEMS.pregos = {
  name: 'Pregos do capitão',
  description: 'Pregos de ferro com ponta de ouro, para o barco do vovô. Leve para o Tonico',
  ...missionItemFields,
};

/** Gives items to the player and shows a message with their names. */
export function campGive(items: Readonly<Record<string, number>>): void {
  for (const [item, count] of Object.entries(items)) give(item, count);
  const names = Object.keys(items).map(itemName);
  sfx.pickup();
  toast(`Recebeu: ${names.join(', ').toLowerCase()}. Já na mochila.`);
}

function buildKey() {
  const group = new Group();
  const bronze = smooth(0xc98a3c, { metalness: 0.35, roughness: 0.45 });
  const darkBronze = smooth(0x8a5a2a, { metalness: 0.35, roughness: 0.5 });
  const tilted = addGroup(group, [0, 0, 0], [0, 0, -0.7]);
  addPart(tilted, horizontalTorus(0.3), bronze, [0, 0.75, 0], 0.34, [Math.PI / 2, 0, 0]);
  addPart(tilted, gCyl(0.1, 0.1, 1.3, 10), bronze, [0, -0.2, 0]);
  addPart(tilted, gCyl(0.15, 0.15, 0.12, 10), darkBronze, [0, 0.34, 0]);
  addPart(tilted, gBox(0.34, 0.15, 0.12), bronze, [0.22, -0.72, 0]);
  addPart(tilted, gBox(0.25, 0.15, 0.12), darkBronze, [0.18, -0.46, 0]);
  return group;
}

function buildLetter() {
  const group = new Group();
  const paper = smooth(0xf3dfae);
  const fold = smooth(0xd2b377);
  const tilted = addGroup(group, [0, 0, 0], [0, 0, 0.16]);
  addPart(tilted, gBox(1.5, 1, 0.08), paper);
  for (const side of [-1, 1]) {
    addPart(tilted, gBox(0.92, 0.05, 0.04), fold, [0.37 * side, 0.22, 0.05], 1, [
      0,
      0,
      0.62 * side,
    ]);
  }
  addPart(
    tilted,
    unitSphere(),
    smooth(0xb8392c, { roughness: 0.4 }),
    [0, -0.06, 0.06],
    [0.19, 0.19, 0.07],
  );
  return group;
}

function buildNails() {
  const group = new Group();
  const iron = smooth(0x9aa0a8, { metalness: 0.4, roughness: 0.4 });
  const gold = smooth(0xf2b830, { metalness: 0.4, roughness: 0.35 });
  for (const [x, tilt] of [
    [-0.42, 0.28],
    [0, 0],
    [0.42, -0.28],
  ] as const) {
    const nail = addGroup(group, [x, 0, 0], [0, 0, tilt]);
    addPart(nail, gCyl(0.2, 0.2, 0.1, 12), iron, [0, 0.72, 0]);
    addPart(nail, gCyl(0.085, 0.085, 1, 10), iron, [0, 0.2, 0]);
    addPart(nail, gCone(0.085, 0.4, 10), gold, [0, -0.5, 0], 1, [Math.PI, 0, 0]);
  }
  return group;
}

addIcons(() => [
  ['chave_velha', buildKey, [0.1, 0.1, 1]],
  ['carta_vovo', buildLetter, [0.1, 0.15, 1]],
  ['pregos', buildNails, [0.1, 0.1, 1]],
]);
