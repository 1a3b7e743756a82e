import { type Animal, gives } from '../farm/animals/animals';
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
export function criaProduz(a: Animal): boolean {
  const row = criaOf(a.type);
  if (!row) return true;
  if (!criaAdulto(a) || criaSobra(a)) return false;
  if (isMale(a)) return !!row.prodM;
  return !(a.preg && row.seca && a.preg <= row.seca);
}

gives.answer(criaProduz);

produceAt.after((_, b) => {
  if (BUILDS[b.type]?.animal) b.criaComeu = true;
});
