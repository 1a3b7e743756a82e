import { game } from '../../engine/core/game';
import { may, whole } from '../../engine/core/outside';
import { pick } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { isCrop } from '../../engine/world/crop-kinds';
import { bag, have } from '../../farm/bag';
import { falaGuest, tonicoEstado } from '../../places/neighbours/tonico';
import { heard } from '../../places/story/heard';
import { BOOK, campPendente, missaoAcabou, missaoFeita } from '../../places/story/mission';
import { BOSQUE_PEDE, npcPos } from '../../places/story/old-door';
import { cropOnTheTable } from '../../production/market/known';
import { campOfertaDe, campProxima, type Items, offerOf } from '../chain/chain';

// A farm is work enough: missions are offered from the third day on, with days of rest between them,
// and not while what they ask for can't be grown. One that runs is never held up.

/** The first day on which a new farm is offered a mission. */
const RITMO_PRIMEIRA = 3;
/** Days of rest after a mission, one or the other. */
const RITMO_ESPERA = [2, 3] as const;

declare module '../../places/story/mission' {
  interface MissionBook {
    /** the first day on which a mission may be offered; older games have none */
    r?: number;
    /** for which such day the player was told of an offer */
    a?: number;
  }
}
set(BOOK, { r: may(whole()), a: may(whole()) });

/** The first day on which a mission may be offered. Who has played missions already doesn't wait. */
export function ritmoLivre(): number {
  const { r, f, m } = bag.missao;
  return r ?? (f.length || m ? 0 : RITMO_PRIMEIRA);
}

// What is one story has no rest within: grandfather's island is repaired step after step, and who is
// sent on to somebody finds him with his offer.
missaoAcabou.after((_, id) => {
  const goesOn = id.startsWith('reparo') || offerOf(id)?.steps.at(-1)?.depois !== undefined;
  if (!goesOn) bag.missao.r = game.day + pick(RITMO_ESPERA);
});

/** He was told of the next mission already: who turned it down can change his mind on any day. */
export function isTold(): boolean {
  const next = missaoFeita('bosque') ? campProxima() : 'bosque';
  return heard(next === 'bosque' ? 'tonicoOferta' : `of_${next}`);
}

/** What the next mission asks for. */
function wanted(): Items {
  const steps = missaoFeita('bosque')
    ? (offerOf(campProxima() ?? '')?.steps ?? [])
    : Object.values(BOSQUE_PEDE);
  return Object.assign({}, ...steps.map(({ items }) => items));
}

/** The player has the crops that the next mission asks for, or can grow them now. */
const ritmoPlantasOk = () =>
  Object.entries(wanted()).every(([k, n]) => !isCrop(k) || have(k) >= n || cropOnTheTable(k));

/** A new mission may be offered now. */
export const ritmoLiberada = () =>
  !falaGuest() && (game.day >= ritmoLivre() || isTold()) && ritmoPlantasOk();

campOfertaDe.wrap((inner) => (giver) => {
  const due = giver === 'tonico_ilha' ? !falaGuest() : ritmoLiberada();
  return due ? inner(giver) : null;
});

tonicoEstado.wrap((inner) => () => {
  const now = inner();
  return now === 'oferta' && !ritmoLiberada() ? 'ocioso' : now;
});

campPendente.wrap((inner) => () => {
  if (!ritmoLiberada()) return null;
  const first = missaoFeita('bosque')
    ? null
    : {
        title: 'Nova missão',
        text: 'O Tonico tem um serviço para você',
        to: npcPos('tonico'),
        label: 'Tonico',
      };
  return inner() ?? first;
});
