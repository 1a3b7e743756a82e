import * as v from 'valibot';
import { booleanSchema, integer } from '../../../engine/core/schemas';
import { type Animal, animals } from '../../../farm/animals/animals';
import { yourAnimalText } from '../../../farm/haunts/bites';
import { isAlive, slimes } from '../../../farm/haunts/haunt';
import { toast } from '../../../farm/page';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../../../farm/shared';
import {
  announceSaci,
  announceSaciCatch,
  announceSaciEscape,
  saciDevolve,
  saciSolta,
} from './ending';
import { SACI, saciE } from './kind';
import { hideRope, saciPuxa } from './rope';

/** What the player has already been told, so that nothing is announced twice if the host sends the whole farm again. */
const announcedSacis = {
  /** id of the last Saci whose arrival was announced */
  arrivalSaciId: 0,
  /** id of the last Saci whose catch of an animal was announced */
  catchSaciId: 0,
};

const findSaci = () => slimes.find((saci) => saciE(saci));

/**
 * What guests receive about the Saci: which animal is on his rope (its index in `animals`, or -1 for none), and whether
 * he has escaped with the last one.
 */
STATES_BY_MESSAGE_KEY.saci = defineSyncedState({
  getState: () => [
    SACI.caughtAnimal ? animals.indexOf(SACI.caughtAnimal) : -1,
    SACI.isAnimalLost ? 1 : 0,
  ],
  schema: v.tuple([integer(-1), booleanSchema]),
  applyState: ([animalIndex, isAnimalLost]) => {
    const animal: Animal | undefined = animals[animalIndex];
    if (animal === (SACI.caughtAnimal ?? undefined)) return;
    const previousAnimal = saciSolta();
    const saci = findSaci();
    if (animal) {
      SACI.caughtAnimal = animal;
      if (announcedSacis.catchSaciId !== saci?.id) announceSaciCatch(animal);
      announcedSacis.catchSaciId = saci?.id ?? 0;
      return;
    }
    if (isAnimalLost && previousAnimal && saci) announceSaciEscape(saci, previousAnimal);
    else if (previousAnimal) {
      saciDevolve(previousAnimal);
      const animalText = yourAnimalText(previousAnimal);
      toast(`${animalText.charAt(0).toUpperCase()}${animalText.slice(1)} voltou para casa.`);
    }
  },
});

/** Announces the Saci on a guest's device, and drags the caught animal behind him. */
export function updateSaciForGuest(dt: number): void {
  const saci = findSaci();
  if (saci && saci.id !== announcedSacis.arrivalSaciId) {
    announcedSacis.arrivalSaciId = saci.id;
    announceSaci();
  }
  if (saci && isAlive(saci) && SACI.caughtAnimal)
    saciPuxa(saci, SACI.caughtAnimal, dt, saci.isMoving);
  else hideRope();
}
