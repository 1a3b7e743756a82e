import { addIcons } from '../../engine/icons/factory';
import { ITEMS } from '../../farm/items';
import { ilhaPeixeProto } from '../../places/island/catch-models';

// The items that the island's net catches.

/** Crabs and fish, with name, price and use. */
const PESCADO = {
  caranguejo: {
    name: 'Caranguejo',
    sell: 30,
    description: 'Da rede do ranchinho da ilha. A peixaria do porto paga bem',
  },
  robalo: {
    name: 'Robalo',
    sell: 70,
    description: 'Peixe grande que às vezes vem na rede da ilha',
  },
  garoupa: {
    name: 'Garoupa',
    sell: 140,
    description: 'Peixe enorme e raro da rede da ilha: vale muito na peixaria do porto',
  },
} as const;

for (const [item, fields] of Object.entries(PESCADO)) {
  ITEMS[item] = { ...fields, backpackTab: 'animais' };
}

addIcons(() => [
  ['caranguejo', () => ilhaPeixeProto('caranguejo').model.clone(), [0.1, 1.1, 1]],
  ['robalo', () => ilhaPeixeProto('robalo').model.clone(), [1, 0.25, 0.15]],
  ['garoupa', () => ilhaPeixeProto('garoupa').model.clone(), [1, 0.25, 0.3]],
]);
