import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { hook } from '../../engine/core/hook';
import { may, text, whole } from '../../engine/core/outside';
import { whoPlays } from '../save-file';

// A page may be too old for what its player asks for, and opens anew. The next one goes on with it, once.

const wish = v.object({
  /** a row of `WISHES`, and which farm or room he meant */
  what: text(20),
  to: text(60),
  /** an account's id, or 0 */
  who: whole(),
  /** in ms since the epoch */
  at: whole(),
});
/** It lies in the tab's history, which outlives the page. */
const handed = v.object({ build: whole(), wish: may(wish) });

/** What a player can ask for, as the next page does it. */
export const WISHES: Record<string, (to: string) => void> = {};

/** ms after which he no longer waits for it. */
const WANTED = 60_000;

let last: v.InferOutput<typeof wish> | undefined;

/** The player asks for something that this page may not live to do. */
export function wants(what: string, to = ''): void {
  last = { what, to, who: whoPlays(), at: Date.now() };
}

/** He has gone elsewhere: nothing of it may begin by itself. */
export const wantsNothing = hook((): void => {
  last = undefined;
});

/** This page is about to open anew. */
export function handOn(): void {
  history.replaceState({ ...history.state, handed: { build: GAME_BUILD, wish: last } }, '');
}

/** What the page before this one has handed on: whether a newer game has come since, and what is still wanted. */
export function takeOver(): { newer: boolean; go?: () => void } {
  const { handed: from, ...rest } = history.state ?? {};
  const read = v.safeParse(handed, from);
  if (!read.success) return { newer: false };
  history.replaceState(rest, '');
  const { build, wish } = read.output;
  const waits = wish?.who === whoPlays() && Math.abs(Date.now() - wish.at) < WANTED;
  return {
    newer: build < GAME_BUILD,
    ...(waits && { go: () => WISHES[wish.what]?.(wish.to) }),
  };
}
