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

// Missions are offered from the third day on, with days of rest between them, and only if the player can grow the crops
// that they ask for. A running mission is never interrupted.

/** First day on which a new farm is offered a mission. */
const RITMO_PRIMEIRA = 3;
/** Days of rest after a mission; one of them is drawn. */
const RITMO_ESPERA = [2, 3] as const;

declare module '../../places/story/mission' {
  interface MissionBook {
    /** First day on which the next mission may be offered. Older saved games don't have it. */
    r?: number;
    /** The value of `r` for which the player was told about the offer. */
    a?: number;
  }
}
set(BOOK, { r: may(whole()), a: may(whole()) });

/** First day on which the next mission may be offered. Saved games with missions but without that day don't wait. */
export function ritmoLivre(): number {
  const { r, f, m } = bag.missao;
  return r ?? (f.length || m ? 0 : RITMO_PRIMEIRA);
}

// No days of rest within one story: between the repairs of the island, and when the receiver of the goods offers the
// next mission or sends the player to its giver.
missaoAcabou.after((_, id) => {
  const goesOn = id.startsWith('reparo') || offerOf(id)?.steps.at(-1)?.depois !== undefined;
  if (!goesOn) bag.missao.r = game.day + pick(RITMO_ESPERA);
});

/** True if the player has heard the next mission's offer. If they refused it, they can accept it on any later day. */
export function isTold(): boolean {
  const next = missaoFeita('bosque') ? campProxima() : 'bosque';
  return heard(next === 'bosque' ? 'tonicoOferta' : `of_${next}`);
}

/** Items that the next mission asks for. */
function wanted(): Items {
  const steps = missaoFeita('bosque')
    ? (offerOf(campProxima() ?? '')?.steps ?? [])
    : Object.values(BOSQUE_PEDE);
  return Object.assign({}, ...steps.map(({ items }) => items));
}

/** True if the player has the crops that the next mission asks for, or can grow them now. */
const ritmoPlantasOk = () =>
  Object.entries(wanted()).every(([k, n]) => !isCrop(k) || have(k) >= n || cropOnTheTable(k));

/** True if a new mission may be offered now. */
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
