import { type Animal, canProduce } from '../farm/animals/animals';
import { BUILDS } from '../farm/catalogue';
import { produceAt } from '../farm/feeding';
import { criaAdulto, criaOf, isMale } from './kinds';
import { criaSobra } from './places';

declare module '../farm/buildings' {
  interface Building {
    /** true if its animals have eaten since the last dawn */
    criaComeu?: boolean;
  }
}

/** True if an animal gives its product after eating. */
export function criaProduz(animal: Animal): boolean {
  const def = criaOf(animal.type);
  if (!def) return true;
  if (!criaAdulto(animal) || criaSobra(animal)) return false;
  if (isMale(animal)) return !!def.malesProduce;
  return !(
    animal.daysUntilBirth &&
    def.daysWithoutProduct &&
    animal.daysUntilBirth <= def.daysWithoutProduct
  );
}

canProduce.answer(criaProduz);

produceAt.after((_, building) => {
  if (BUILDS[building.type]?.animal) building.criaComeu = true;
});
