import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gBox, gCyl } from '../../engine/core/shapes';
import { addIcons } from '../../engine/icons/factory';
import { roundedBox } from '../../engine/models/animal-parts';
import { mergeModel } from '../../engine/models/merge';
import { sharedMaterials } from '../../engine/models/palette';
import { spots } from '../../engine/world/spots';
import { rectL2W } from '../../farm/building/geometry';
import { BUILDS } from '../../farm/catalogue';
import { SPOT_KINDS } from '../../farm/use';
import { CRIA_NIVEL } from '../kinds';
import { abateOpen } from '../panel/panel';

const materials = sharedMaterials({
  stone: [0x9c968a, { roughness: 0.95 }],
  wood: [0xa9713f, { roughness: 0.9 }],
  darkWood: [0x6f4a2a, { roughness: 0.9 }],
  roof: [0x8f3122, { roughness: 0.85 }],
  iron: [0xb9bcc2, { metalness: 0.55, roughness: 0.35 }],
  redMeat: [0xc0473f, { roughness: 0.7, flatShading: false }],
  pinkMeat: [0xd9727a, { roughness: 0.7, flatShading: false }],
  bone: [0xf1e6d2],
});

/** Builds the slaughterhouse: an open shed with a block and cleaver, a bench, and three pieces of meat. */
function abateModel(): Group {
  const { stone, wood, darkWood, roof, iron, redMeat, pinkMeat, bone } = materials();
  const group = new Group();
  add(group, roundedBox(3.1, 0.24, 2.7, 0.05), stone, 0, 0.12, 0);
  add(group, gBox(3, 1.5, 0.12), wood, 0, 0.99, -1.24);
  for (const x of [-1.44, 1.44]) {
    add(group, gBox(0.12, 1.5, 2.5), wood, x, 0.99, 0);
    add(group, gBox(0.16, 1.7, 0.16), darkWood, x, 1.02, 1.22);
    for (const y of [0.66, 1.2]) add(group, gBox(0.15, 0.04, 2.5), darkWood, x, y, 0, false);
  }
  add(group, gBox(3, 0.14, 0.14), darkWood, 0, 1.84, 1.22);
  add(group, gBox(3.4, 0.1, 3), roof, 0, 2.02, 0).rotation.x = 0.12;
  for (let i = -3; i <= 3; i++) {
    add(group, gBox(0.05, 0.06, 3), darkWood, 0.52 * i, 2.08, 0, false).rotation.x = 0.12;
  }

  add(group, gCyl(0.3, 0.34, 0.5, 12), darkWood, -0.7, 0.49, 0.1);
  add(group, gCyl(0.27, 0.27, 0.02, 12), wood, -0.7, 0.75, 0.1, false);
  const cleaver = addGroup(group, [-0.7, 0.88, 0.1], [0, 0.3, 0.5]);
  add(cleaver, gBox(0.34, 0.26, 0.03), iron, 0, 0, 0, false);
  add(cleaver, gBox(0.2, 0.06, 0.05), darkWood, 0.27, 0.08, 0, false);
  add(group, gBox(1.3, 0.5, 0.6), wood, 0.7, 0.49, -0.7);
  add(group, gBox(1.36, 0.06, 0.66), darkWood, 0.7, 0.77, -0.7, false);
  add(group, ball(0.13, 10, 8), redMeat, 0.5, 0.86, -0.66, false).scale.set(1.5, 0.6, 1);

  [redMeat, pinkMeat, redMeat].forEach((meat, i) => {
    const x = [0.3, 0.75, 1.15][i] ?? 0;
    add(group, gCyl(0.012, 0.012, 0.24, 6), iron, x, 1.68, 1.2, false);
    add(group, ball(0.14, 12, 9), meat, x, 1.4, 1.2, false).scale.set(0.85, 1.45, 0.75);
    add(group, gCyl(0.028, 0.028, 0.14, 6), bone, x, 1.17, 1.2, false);
  });
  return mergeModel(group);
}

BUILDS.abatedouro = {
  name: 'Abatedouro',
  finishedSubtitle: 'Lá você troca um bicho adulto por carne',
  cost: { madeira: 80, pedra: 30 },
  coins: 250,
  width: 3.2,
  depth: 2.8,
  maxCount: 1,
  description: 'Abata bichos adultos (10 dias de fazenda) e ganhe carne: gordo dá o dobro do magro',
  requiredLevel: CRIA_NIVEL,
  category: 'animais',
  buildTime: 25,
  preview: abateModel,
  setup: (building) => {
    building.obs.push(rectL2W(building, { x0: -1.55, x1: 1.55, z0: -1.35, z1: 1.35 }));
    const { x0, x1, z0, z1 } = rectL2W(building, { x0: -1.75, x1: 1.75, z0: -1.55, z1: 1.55 });
    spots.push({
      id: `abatedouro:${building.id}`,
      x: building.x,
      z: building.z,
      radius: 1.8,
      rect: { x0, x1, z0, z1 },
      label: 'Abatedouro',
      hint: () => 'Abater um bicho adulto: dá carne',
    });
    return abateModel();
  },
};

SPOT_KINDS.abatedouro = { use: () => abateOpen(), buttonLabel: 'Abater', halfWidth: 1.4 };

addIcons(() => [['b_abatedouro', abateModel, [0.35, 0.45, 1]]]);
