import * as v from 'valibot';
import { flag, whole } from '../../../engine/core/outside';
import { type Animal, animals } from '../../../farm/animals/animals';
import { yours } from '../../../farm/haunts/bites';
import { alive, slimes } from '../../../farm/haunts/haunt';
import { toast } from '../../../farm/page';
import { SHARED, shared } from '../../../farm/shared';
import { saciDevolve, saciSolta, tellComing, tellGone, tellGrab } from './ending';
import { SACI, saciE } from './kind';
import { hideRope, saciPuxa } from './rope';

/**
 * Id of the Saci whose arrival, and whose catch, the player has been told of. The host may send the whole farm again
 * meanwhile.
 */
const told = { coming: 0, grab: 0 };

const him = () => slimes.find((s) => saciE(s));

/** Index of the animal on the Saci's rope or -1, and whether the last one is lost for good. */
SHARED.saci = shared({
  now: () => [SACI.a ? animals.indexOf(SACI.a) : -1, SACI.levou ? 1 : 0],
  read: v.tuple([whole(-1), flag]),
  take: ([n, gone]) => {
    const a: Animal | undefined = animals[n];
    if (a === (SACI.a ?? undefined)) return;
    const before = saciSolta();
    const s = him();
    if (a) {
      SACI.a = a;
      if (told.grab !== s?.nid) tellGrab(a);
      told.grab = s?.nid ?? 0;
      return;
    }
    if (gone && before && s) tellGone(s, before);
    else if (before) {
      saciDevolve(before);
      const who = yours(before);
      toast(`${who.charAt(0).toUpperCase()}${who.slice(1)} voltou para casa.`);
    }
  },
});

/** On a guest's device, lets the animal follow the Saci that the host has sent. */
export function dragForGuest(dt: number): void {
  const s = him();
  if (s && s.nid !== told.coming) {
    told.coming = s.nid;
    tellComing();
  }
  if (s && alive(s) && SACI.a) saciPuxa(s, SACI.a, dt, s.moving);
  else hideRope();
}
