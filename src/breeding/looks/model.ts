import { Group } from 'three';
import { gBox, gIco } from '../../engine/core/shapes';
import { addIcons } from '../../engine/icons/factory';
import { put } from '../../engine/icons/shaping';
import { roundedBox } from '../../engine/models/animal-parts';
import { palette, smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';
import type { Animal } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { CRIA, criaOf } from '../kinds';
import { buildChick } from '../models/chick';

/** Size of young four-legged animals, compared with a grown female. */
const YOUNG_SIZE = 0.55;
/** Additional factor on the size of their heads. */
const YOUNG_HEAD_SIZE = 1.25;
/** Size of a grown male, compared with a female. */
const MALE_SIZE = 1.1;

/** Creates the model of an animal of that sex and age. */
export function criaModel(type: string, sx: 'm' | 'f' = 'f', baby = false): AnimalRig {
  if (baby && criaOf(type)?.ovo) return buildChick(type);
  const male = sx === 'm';
  const rig = animalOf(type).build(male, baby);
  rig.root.scale.setScalar(baby ? YOUNG_SIZE : male ? MALE_SIZE : 1);
  if (baby) rig.head.scale.setScalar(YOUNG_HEAD_SIZE);
  return rig;
}

/** Icon key of an animal by sex and age. */
export const criaIcone = ({ type, bb, sx }: Pick<Animal, 'type' | 'bb' | 'sx'>) =>
  criaOf(type) && (bb || sx === 'm') ? `${type}_${bb ? 'b' : 'm'}` : type;

const materials = palette({ salt: [0xf1dcd2], speck: [0xd9a89a], board: [0x7a5232] }, smooth);

/** Builds a block of mineral salt on its board. */
function buildSaltBlock(): Group {
  const { salt, speck, board } = materials();
  const group = new Group();
  put(group, gBox(0.78, 0.08, 0.6), board, [0, 0.04, 0]);
  put(group, roundedBox(0.6, 0.46, 0.44, 0.08), salt, [0, 0.31, 0]);
  for (const [x, y, z] of [
    [0.12, 0.4, 0.215],
    [-0.16, 0.26, 0.215],
    [0.295, 0.3, 0.06],
    [-0.06, 0.535, 0.05],
  ] as const) {
    put(group, gIco(0.035, 1), speck, [x, y, z]);
  }
  return group;
}

addIcons(() => [
  ...Object.keys(CRIA).flatMap((type) => [
    [`${type}_m`, () => criaModel(type, 'm').root, [1, 0.5, 1.2]] as const,
    [`${type}_b`, () => criaModel(type, 'f', true).root, [1, 0.5, 1.2]] as const,
  ]),
  ['sal_mineral', buildSaltBlock],
]);
