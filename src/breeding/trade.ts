import { capitalize, countWithName, withArticle } from '../engine/core/texts';
import { sfx } from '../engine/sound/sfx';
import { type Animal, removeAnimal } from '../farm/animals/animals';
import { housing, moveToYard } from '../farm/animals/homes';
import { animalOf } from '../farm/animals/kinds';
import { type Building, findBuilding } from '../farm/buildings';
import { BUILDS } from '../farm/catalogue';
import { earn } from '../farm/money';
import { toast } from '../farm/page';
import { seasonDay } from '../farm/seasons';
import { addPuff } from '../farm/smoke';
import { breedingOf, criaAdulto, criaNome, isMale } from './kinds';
import { countWithUnborn, criaCabe, criaConta, criaLarNome, criaTeto } from './places';
import { animalRequestFields, BREEDING_ACTIONS, findAnimal, runBreedingAction } from './requests';

/** Day of the season on which turkeys sell for twice their price. */
const TURKEY_FEAST_DAY = 4;

/** Price in coins for which the market sells such an animal. */
export const purchasePrice = (animal: Animal) =>
  (isMale(animal) && breedingOf(animal.type)?.malePrice) || animalOf(animal.type).price || 60;

/** Coins that the player gets for selling an animal: half the market's price, less for a young one. */
export function criaValor(animal: Animal): number {
  const value = Math.round(purchasePrice(animal) * (criaAdulto(animal) ? 0.5 : 0.3));
  return animal.type === 'peru' && criaAdulto(animal) && seasonDay() === TURKEY_FEAST_DAY
    ? 2 * value
    : value;
}

/** Shows puffs of smoke at a position. */
export function showSmokePuffs({ x, z }: Animal['pos'], puffCount: number): void {
  for (let i = 0; i < puffCount; i++) {
    const randomOffset = () => (Math.random() - 0.5) * 0.6;
    addPuff(x + randomOffset(), 0.4 + 0.12 * i, z + randomOffset(), 1);
  }
}

/** Sells an animal. */
export const criaVende = (a: Animal) =>
  runBreedingAction('vende', { id: a.home, ...animalRequestFields(a) });

BREEDING_ACTIONS.vende = ({ id, ...request }) => {
  const animal = findAnimal(request);
  if (!animal || animal.home !== id) return;
  const value = criaValor(animal);
  const name = criaNome(animal);
  removeAnimal(animal);
  earn(value, 'criacao', name);
  sfx.coin();
  showSmokePuffs(animal.pos, 4);
  toast(`Você vendeu ${withArticle(name)} por ${countWithName(value, 'moeda')}.`);
  housing();
};

/** Tells why an animal can't move to a house; empty if it can. */
export function criaMovePorque(animal?: Animal, house?: Building): string {
  if (!animal || !house) return 'Abrigo não encontrado';
  if (BUILDS[house.type]?.animalKind !== animal.type) return 'Esse abrigo é de outro bicho';
  if (animal.home === house.id) return 'Já mora aqui';
  if (criaConta(house) + countWithUnborn(animal) > criaTeto(house)) {
    return `Cheio: máximo ${criaTeto(house)} bichos, contando filhotes`;
  }
  return !criaAdulto(animal) || criaCabe(house, animal.sex) ? '' : 'Sem vaga';
}

/** Moves an animal to another house. */
export const criaMove = (a: Animal, houseId: number) =>
  runBreedingAction('move', { id: houseId, ...animalRequestFields(a) });

BREEDING_ACTIONS.move = ({ id, ...request }) => {
  const animal = findAnimal(request);
  const house = findBuilding(id);
  const reason = criaMovePorque(animal, house);
  if (!animal || !house || reason) {
    toast(`${reason}.`);
    return;
  }
  animal.home = id;
  animal.wait = 1;
  moveToYard(animal, house);
  sfx.plant();
  showSmokePuffs(animal.pos, 3);
  toast(
    `${capitalize(withArticle(criaNome(animal)))} foi para ${withArticle(criaLarNome(house))}.`,
  );
  housing();
};
