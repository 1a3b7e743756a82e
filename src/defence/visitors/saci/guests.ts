import * as v from 'valibot';
import { booleanSchema, integer } from '../../../engine/core/schemas';
import { type Animal, animals } from '../../../farm/animals/animals';
import { yourAnimalText } from '../../../farm/haunts/bites';
import { slimes } from '../../../farm/haunts/haunt';
import { toast } from '../../../farm/page';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../../../farm/shared';
import { announceSaciCatch, announceSaciEscape, saciDevolve, saciSolta } from './ending';
import { findSaci, SACI, saciE } from './kind';
import { hideRope, saciPuxa } from './rope';

/** Id of the last Saci whose catch was announced. If the host sends the whole farm again, it isn't announced twice. */
let announcedSaciId = 0;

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
    const saci = slimes.find(saciE); // if he has escaped, he is already fading away
    if (animal) {
      SACI.caughtAnimal = animal;
      if (saci?.id !== announcedSaciId) announceSaciCatch(animal);
      announcedSaciId = saci?.id ?? 0;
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

/** Drags the caught animal behind the Saci on a guest's device. */
export function updateSaciForGuest(dt: number): void {
  const saci = findSaci();
  if (saci && SACI.caughtAnimal) saciPuxa(saci, SACI.caughtAnimal, dt, saci.isMoving);
  else hideRope();
}
