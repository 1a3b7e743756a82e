import * as v from 'valibot';
import { flag, integer } from '../../../engine/core/outside';
import { type Animal, animals } from '../../../farm/animals/animals';
import { yourAnimal } from '../../../farm/haunts/bites';
import { isAlive, slimes } from '../../../farm/haunts/haunt';
import { toast } from '../../../farm/page';
import { SHARED, shared } from '../../../farm/shared';
import { announceCatch, announceEscape, announceSaci, saciDevolve, saciSolta } from './ending';
import { SACI, saciE } from './kind';
import { hideRope, saciPuxa } from './rope';

/**
 * Id of the Saci whose arrival, and whose catch, the player has been told of. The host may send the whole farm again
 * meanwhile.
 */
const announced = { coming: 0, grab: 0 };

const findSaci = () => slimes.find((saci) => saciE(saci));

/** Index of the animal on the Saci's rope or -1, and whether the last one is lost for good. */
SHARED.saci = shared({
  now: () => [SACI.a ? animals.indexOf(SACI.a) : -1, SACI.levou ? 1 : 0],
  read: v.tuple([integer(-1), flag]),
  take: ([n, gone]) => {
    const animal: Animal | undefined = animals[n];
    if (animal === (SACI.a ?? undefined)) return;
    const before = saciSolta();
    const saci = findSaci();
    if (animal) {
      SACI.a = animal;
      if (announced.grab !== saci?.nid) announceCatch(animal);
      announced.grab = saci?.nid ?? 0;
      return;
    }
    if (gone && before && saci) announceEscape(saci, before);
    else if (before) {
      saciDevolve(before);
      const who = yourAnimal(before);
      toast(`${who.charAt(0).toUpperCase()}${who.slice(1)} voltou para casa.`);
    }
  },
});

/** On a guest's device, lets the animal follow the Saci that the host has sent. */
export function dragForGuest(dt: number): void {
  const saci = findSaci();
  if (saci && saci.nid !== announced.coming) {
    announced.coming = saci.nid;
    announceSaci();
  }
  if (saci && isAlive(saci) && SACI.a) saciPuxa(saci, SACI.a, dt, saci.moving);
  else hideRope();
}
