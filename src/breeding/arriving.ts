import { chance } from '../engine/core/random';
import { set } from '../engine/core/set';
import { type Animal, addAnimal } from '../farm/animals/animals';
import { yardSpot } from '../farm/building/pen';
import type { Building } from '../farm/buildings';
import { criaCabe, criaCheio, criaLares, criaVagaLar } from './places';

export const eitherSex = () => (chance.next() < 0.5 ? 'm' : 'f');

/** Puts a new animal of that sex into a house, `bb` days from being grown. */
export function bring(type: string, sx: 'm' | 'f', bb: number, b: Building, at = yardSpot(b)) {
  const a = addAnimal(type, at.x, at.z, false, b.id);
  return set(a, { sx, bb, preg: 0 });
}

/** Finds a house for a bought male or a hatched chick; nothing when none takes it. */
export function criaChega(type: string, sx: 'm' | 'f', bb = 0): Animal | undefined {
  const open = criaLares(type).filter((b) => !criaCheio(b));
  // the young take no place, and are better off where one is free
  const house = bb
    ? (open.find((b) => criaVagaLar(b) > 0) ?? open[0])
    : open.find((b) => criaCabe(b, sx));
  return house && bring(type, sx, bb, house);
}
