import { IMPACT } from '../farm/actions';
import { player } from '../farm/player';

/** What was asked for while the farmer was busy. */
let next: (() => void) | null = null;

/**
 * Does it now. While a tool is on its way down nothing else begins; once it has landed, the last
 * thing that was asked for follows as soon as the farmer is free.
 */
export function inTurn(deed: () => void): void {
  const { act } = player;
  next = act && act.t >= act.dur * IMPACT ? deed : null;
  if (!act) deed();
}

/** Does what has waited; once for each step of the farmer. */
export function nextInTurn(): void {
  if (player.act || !next) return;
  const deed = next;
  next = null;
  deed();
}
