import { game } from '../../engine/core/game';
import { pick } from '../../engine/core/random';
import { integer, optionalField } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { isCrop } from '../../engine/world/crop-kinds';
import { bag, have } from '../../farm/bag';
import { falaGuest, firstMissionState } from '../../places/neighbours/tonico';
import { hasHeardStory } from '../../places/story/heard-stories';
import { MISSION_PROGRESS_FIELDS, missionEnded } from '../../places/story/mission';
import { FIRST_MISSION_DELIVERIES } from '../../places/story/old-door';
import { cropOnTheTable } from '../../production/market/producible-items';
import { campOfertaDe, findStepMission, type Items, nextMissionId } from '../chain/chain';

// Missions are offered from the third day on, a few days after the last one, and only if the player can grow the crops
// that they ask for. A running mission is never interrupted.

/** First day on which a new farm is offered a mission. */
const RITMO_PRIMEIRA = 3;
/** Days from the end of a mission to the next offer; one of these numbers is chosen at random. */
const RITMO_ESPERA = [2, 3] as const;

declare module '../../places/story/mission' {
  interface MissionProgress {
    /** First day on which the next mission may be offered. Older saved games don't have it. */
    r?: number;
    /** First day of the last offer that was announced to the player, so that each offer is announced only once. */
    a?: number;
  }
}
setFields(MISSION_PROGRESS_FIELDS, { r: optionalField(integer()), a: optionalField(integer()) });

/** First day on which the next mission may be offered: 0, so at once, for older saved games that have missions. */
export function firstOfferDay(): number {
  const { r: firstDay, f: finishedMissions, m: runningMission } = bag.missao;
  return firstDay ?? (finishedMissions.length || runningMission ? 0 : RITMO_PRIMEIRA);
}

// After a mission, the player waits a few days for the next offer. Missions of the same story follow at once: the
// island's repairs, and those that a mission's last step names as its follow-up.
missionEnded.after((_, id) => {
  const isStoryContinuing =
    id.startsWith('reparo') || findStepMission(id)?.steps.at(-1)?.followUpId !== undefined;
  if (!isStoryContinuing) bag.missao.r = game.day + pick(RITMO_ESPERA);
});

/** True if the player has heard the next mission's offer. If they refused it, they can accept it on any later day. */
export function hasHeardOffer(): boolean {
  const nextId = nextMissionId();
  return hasHeardStory(nextId === 'bosque' ? 'tonicoOferta' : `of_${nextId}`);
}

/** Items that the next mission asks for. */
function nextMissionItems(): Items {
  const nextId = nextMissionId() ?? '';
  const steps =
    nextId === 'bosque'
      ? Object.values(FIRST_MISSION_DELIVERIES)
      : (findStepMission(nextId)?.steps ?? []);
  return Object.assign({}, ...steps.map(({ items }) => items));
}

/** True if the player has the crops that the next mission asks for, or can grow them now. */
const ritmoPlantasOk = () =>
  Object.entries(nextMissionItems()).every(
    ([item, count]) => !isCrop(item) || have(item) >= count || cropOnTheTable(item),
  );

/** True if a new mission may be offered now. */
export const ritmoLiberada = () =>
  !falaGuest() && (game.day >= firstOfferDay() || hasHeardOffer()) && ritmoPlantasOk();

campOfertaDe.wrap((inner) => (giver) => {
  const isDue = giver === 'tonico_ilha' ? !falaGuest() : ritmoLiberada();
  return isDue ? inner(giver) : null;
});

firstMissionState.wrap((inner) => () => {
  const state = inner();
  return state === 'oferta' && !ritmoLiberada() ? 'ocioso' : state;
});
