import { randomSource } from '../engine/core/random';
import { setFields } from '../engine/core/set';
import { type Animal, addAnimal } from '../farm/animals/animals';
import { yardSpot } from '../farm/building/pen';
import type { Building } from '../farm/buildings';
import { criaCabe, criaCheio, criaLares, criaVagaLar } from './places';

export const randomSex = () => (randomSource.next() < 0.5 ? 'm' : 'f');

/** Adds a new animal to an animal house; by default it appears at a random spot in the house's yard. */
export function addAnimalToHouse(
  animalType: string,
  sex: 'm' | 'f',
  daysUntilGrown: number,
  building: Building,
  position = yardSpot(building),
) {
  const animal = addAnimal(animalType, position.x, position.z, false, building.id);
  return setFields(animal, { sex, daysUntilGrown, daysUntilBirth: 0 });
}

/** Adds a bought male or a hatched chick to an animal house. Returns undefined if no house has room for it. */
export function criaChega(
  animalType: string,
  sex: 'm' | 'f',
  daysUntilGrown = 0,
): Animal | undefined {
  const housesWithRoom = criaLares(animalType).filter((b) => !criaCheio(b));
  // young animals need no place until they are grown, but a house with a free place is better for them
  const house = daysUntilGrown
    ? (housesWithRoom.find((b) => criaVagaLar(b) > 0) ?? housesWithRoom[0])
    : housesWithRoom.find((b) => criaCabe(b, sex));
  return house && addAnimalToHouse(animalType, sex, daysUntilGrown, house);
}
