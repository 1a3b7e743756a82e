import { now as clock, whenLeaving } from '../../engine/core/later';
import { IMPACT } from '../../farm/actions';
import { netMode } from '../../farm/deed';
import { inside, player } from '../../farm/player';

interface Wish {
  deed(): void;
  /** the point it is for, if it has one */
  at: { x: number; z: number } | undefined;
  /** where the farmer was asked: elsewhere it means nothing */
  place: typeof inside.place;
}

/** What the farmer was last asked to do, and what he does once he is free. */
let now: Wish | null = null;
let next: Wish | null = null;

/** A guest's arms move only when the host has answered: until then, in seconds, the same again is one deed. */
const ANSWER = 0.35;
/** When the last one began, in seconds since the page was opened. */
let began = 0;

const samePlace = (a: Wish['at'], b: Wish['at']) => a?.x === b?.x && a?.z === b?.z;

/**
 * Does it now or, while the farmer is busy, as soon as he is free: only the last wish waits.
 * The same again counts from when the tool has landed, so that a double click is one deed.
 */
export function inTurn(deed: () => void, at?: Wish['at']): void {
  const { act } = player;
  if (act && samePlace(at, now?.at) && act.t < act.dur * IMPACT) return;
  const asked = !act && at && netMode() === 'guest' && clock() - began < ANSWER;
  if (asked && samePlace(at, now?.at)) return;
  next = { deed, at, place: inside.place };
  nextInTurn();
}

whenLeaving(() => {
  now = next = null;
});

/** Does what has waited; once for each step of the farmer. */
export function nextInTurn(): void {
  if (player.act || !next) return;
  now = next;
  next = null;
  began = clock();
  if (now.place === inside.place) now.deed();
}
