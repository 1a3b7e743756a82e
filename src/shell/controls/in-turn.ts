import { now as clock, whenLeaving } from '../../engine/core/later';
import { IMPACT } from '../../farm/actions';
import { netMode } from '../../farm/deed';
import { besidePlayer, inside, PRESS_REACH, player } from '../../farm/player';

type At = { x: number; z: number } | undefined;

interface Wish {
  deed(): void;
  /** the point it is for, if it has one */
  at: At;
  /** what he held when he was asked */
  tool: string;
  /** where the farmer was asked: elsewhere it means nothing */
  place: typeof inside.place;
  /** one bed of a row: with another tool in hand it means nothing, nor once he has walked away from it */
  bed: 'near' | 'far' | null;
}

/** What the farmer was last asked to do. */
let now: Wish | null = null;
/** What he does once he is free: the last wish, or the beds of a row. */
const next: Wish[] = [];

/** So many beds wait at most. */
const ROW = 6;

/** A guest's arms move only when the host has answered: until then, in seconds, the same again is one deed. */
const ANSWER = 0.35;
/** When the last one began, in seconds since the page was opened, as long as it may wait for that answer. */
let began = 0;

const samePlace = (a: At, b: At) => a?.x === b?.x && a?.z === b?.z;
const unanswered = () => netMode() === 'guest' && clock() - began < ANSWER;
/** He was asked for more, or a guest's arms are about to move: nothing that he does by himself comes between. */
export const isAsked = () => next.length > 0 || unanswered();

/**
 * Does it now or, while the farmer is busy, as soon as he is free: only the last wish waits, but of
 * beds a short row. The same again counts from when the tool has landed, so that a double click is
 * one deed.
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

/** Does what has waited; once for each step of the farmer. */
export function nextInTurn(): void {
  const [wish] = next;
  if (player.act) began = Number.NEGATIVE_INFINITY;
  if (player.act || !wish) return;
  // of a guest's work the host takes the second bed only when the first is done
  if (wish.bed && now?.bed && unanswered()) return;
  next.shift();
  if (!stillWanted(wish)) return;
  now = wish;
  began = clock();
  wish.deed();
}
