import { type Animal, canProduce } from '../farm/animals/animals';
import { BUILDS } from '../farm/catalogue';
import { produceAt } from '../farm/feeding';
import { breedingOf, criaAdulto, isMale } from './kinds';
import { criaSobra } from './places';

declare module '../farm/buildings' {
  interface Building {
    /** for an animal house: true if its animals have eaten since the last dawn */
    criaComeu?: boolean;
  }
}

/** True if an animal gives its product after eating. */
export function criaProduz(animal: Animal): boolean {
  const breeding = breedingOf(animal.type);
  if (!breeding) return true;
  if (!criaAdulto(animal) || criaSobra(animal)) return false;
  if (isMale(animal)) return !!breeding.malesProduce;
  return !(
    animal.daysUntilBirth &&
    breeding.daysWithoutProduct &&
    animal.daysUntilBirth <= breeding.daysWithoutProduct
  );
}

canProduce.answer(criaProduz);

produceAt.after((_, building) => {
  if (BUILDS[building.type]?.animalKind) building.criaComeu = true;
});
