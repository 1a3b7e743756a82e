import { now as clock, whenLeaving } from '../../engine/core/later';
import { IMPACT } from '../../farm/actions';
import { netMode } from '../../farm/deed';
import { besidePlayer, inside, PRESS_REACH, player } from '../../farm/player';

type At = { x: number; z: number } | undefined;

interface Wish {
  deed(): void;
  /** the point it is aimed at, if any */
  at: At;
  /** the tool held when it was requested */
  tool: string;
  /** the place where it was requested: it is dropped once the player has left it */
  place: typeof inside.place;
  /**
   * for a square of the field: whether it was in reach when requested. Dropped if the player changes the tool or leaves
   * its reach
   */
  bed: 'near' | 'far' | null;
}

/** The action that was started last. */
let now: Wish | null = null;
/** Actions that wait until the player is free: the latest one, or several squares of the field. */
const next: Wish[] = [];

/** Maximum number of squares that can wait. */
const ROW = 6;

/** Seconds for which a guest waits for the host's answer. Until then, repeating the same action has no effect. */
const ANSWER = 0.35;
/** When the last action started, in seconds since the page was opened; -Infinity once the player starts acting. */
let began = 0;

const samePlace = (a: At, b: At) => a?.x === b?.x && a?.z === b?.z;
const unanswered = () => netMode() === 'guest' && clock() - began < ANSWER;
/** True while actions wait, or a guest waits for the host: automatic work pauses then. */
export const isAsked = () => next.length > 0 || unanswered();

/**
 * Runs an action now, or as soon as the player is free. Only the latest one waits, except for squares of the field, of
 * which several can wait. Repeating an action has no effect until the tool has landed, so a double click counts once.
 */
export function inTurn(deed: () => void, at?: At, isBed = false): void {
  const { act, tool } = player;
  const again = samePlace(at, now?.at) && tool === now?.tool;
  if (act && again && act.t < act.dur * IMPACT) return;
  if (!act && at && unanswered() && again) return;
  const bed = isBed && at ? (besidePlayer(at) <= PRESS_REACH ? 'near' : 'far') : null;
  if (!bed || next.some((wish) => !wish.bed || wish.tool !== tool)) next.length = 0;
  if (next.length === ROW || next.some((wish) => samePlace(at, wish.at))) return;
  next.push({ deed, at, tool, place: inside.place, bed });
  nextInTurn();
}

whenLeaving(() => {
  now = null;
  next.length = 0;
});

function stillWanted({ at, tool, place, bed }: Wish): boolean {
  if (place !== inside.place) return false;
  const left = bed === 'near' && at && besidePlayer(at) > PRESS_REACH;
  return !bed || (tool === player.tool && !left);
}

/** Starts the next waiting action if the player is free. Runs every simulation step. */
export function nextInTurn(): void {
  const [wish] = next;
  if (player.act) began = Number.NEGATIVE_INFINITY;
  if (player.act || !wish) return;
  // the host accepts a guest's next square only when the last one is done
  if (wish.bed && now?.bed && unanswered()) return;
  next.shift();
  if (!stillWanted(wish)) return;
  now = wish;
  began = clock();
  wish.deed();
}
