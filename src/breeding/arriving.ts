import { randomSource } from '../engine/core/random';
import { set } from '../engine/core/set';
import { type Animal, addAnimal } from '../farm/animals/animals';
import { yardSpot } from '../farm/building/pen';
import type { Building } from '../farm/buildings';
import { criaCabe, criaCheio, criaLares, criaVagaLar } from './places';

/** Returns a random sex. */
export const randomSex = () => (randomSource.next() < 0.5 ? 'm' : 'f');

/** Adds a new animal to a house. `bb` is the number of days until it is grown. */
export function addToHouse(
  type: string,
  sx: 'm' | 'f',
  bb: number,
  building: Building,
  at = yardSpot(building),
) {
  const animal = addAnimal(type, at.x, at.z, false, building.id);
  return set(animal, { sx, bb, preg: 0 });
}

/** Adds a bought male or a hatched chick to a house that has room for it. Undefined if there is none. */
export function criaChega(type: string, sx: 'm' | 'f', bb = 0): Animal | undefined {
  const open = criaLares(type).filter((b) => !criaCheio(b));
  // young animals need no place until they are grown, but go where one is free if they can
  const house = bb
    ? (open.find((b) => criaVagaLar(b) > 0) ?? open[0])
    : open.find((b) => criaCabe(b, sx));
  return house && addToHouse(type, sx, bb, house);
}
