import { Group } from 'three';
import { gBox, gIco } from '../../engine/core/shapes';
import { addIcons } from '../../engine/icons/factory';
import { addPart } from '../../engine/icons/shaping';
import { roundedBox } from '../../engine/models/animal-parts';
import { sharedMaterials, smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';
import type { Animal } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { breedingOf, CRIA } from '../kinds';
import { buildChick } from '../models/chick';

/** Size of young four-legged animals, compared with a grown female. */
const YOUNG_SIZE = 0.55;
/** Additional factor on the size of a young animal's head. */
const YOUNG_HEAD_SIZE = 1.25;
/** Size of a grown male, compared with a female. */
const MALE_SIZE = 1.1;

/** Creates an animal's model for its sex and age. */
export function criaModel(type: string, sex: 'm' | 'f' = 'f', isYoung = false): AnimalRig {
  if (isYoung && breedingOf(type)?.eggItem) return buildChick(type);
  const isMale = sex === 'm';
  const rig = animalOf(type).build(isMale, isYoung);
  rig.root.scale.setScalar(isYoung ? YOUNG_SIZE : isMale ? MALE_SIZE : 1);
  if (isYoung) rig.head.scale.setScalar(YOUNG_HEAD_SIZE);
  return rig;
}

/** Returns the icon key of an animal, which depends on its sex and age. */
export const animalIconKey = ({
  type,
  daysUntilGrown,
  sex,
}: Pick<Animal, 'type' | 'daysUntilGrown' | 'sex'>) =>
  breedingOf(type) && (daysUntilGrown || sex === 'm')
    ? `${type}_${daysUntilGrown ? 'b' : 'm'}`
    : type;

const materials = sharedMaterials(
  { salt: [0xf1dcd2], speck: [0xd9a89a], board: [0x7a5232] },
  smooth,
);

/** Builds a block of mineral salt on its board. */
function buildSaltBlock(): Group {
  const { salt, speck, board } = materials();
  const group = new Group();
  addPart(group, gBox(0.78, 0.08, 0.6), board, [0, 0.04, 0]);
  addPart(group, roundedBox(0.6, 0.46, 0.44, 0.08), salt, [0, 0.31, 0]);
  for (const [x, y, z] of [
    [0.12, 0.4, 0.215],
    [-0.16, 0.26, 0.215],
    [0.295, 0.3, 0.06],
    [-0.06, 0.535, 0.05],
  ] as const) {
    addPart(group, gIco(0.035, 1), speck, [x, y, z]);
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
