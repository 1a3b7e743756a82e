import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { hook } from '../../engine/core/hook';
import { integer, optionalField, text } from '../../engine/core/schemas';
import { signedInAccountId } from '../save-file';

// A pending game is one that the player has asked for: a farm to play or a room to enter. If the page is outdated,
// it must reload first, and the new page then starts that game, once.

const pendingGameSchema = v.object({
  /** key in `PENDING_GAME_STARTERS` */
  what: text(20),
  /** key or code of the farm or room that the player has chosen */
  to: text(60),
  /** id of the signed-in account, or 0 */
  who: integer(),
  /** when the player asked for it, in ms since the epoch */
  at: integer(),
});
/** What a page passes on when it reloads: the game's version and the pending game. It's stored in the history state. */
const handoverSchema = v.object({ build: integer(), wish: optionalField(pendingGameSchema) });

/** Functions that start the pending game after a reload; the key is its `what`. `target`: the farm or room. */
export const PENDING_GAME_STARTERS: Record<string, (target: string) => void> = {};

/** Time in ms after which a pending game is dropped, because the player no longer expects it. */
const MAX_PENDING_TIME = 60_000;

let pendingGame: v.InferOutput<typeof pendingGameSchema> | undefined;

/** Remembers the game that the player has asked for, in case this page has to reload before starting it. */
export function rememberPendingGame(type: string, target = ''): void {
  pendingGame = { what: type, to: target, who: signedInAccountId(), at: Date.now() };
}

/** Forgets the pending game, because the player has opened another view: it must no longer start. */
export const forgetPendingGame = hook((): void => {
  pendingGame = undefined;
});

/** Passes the pending game to the next page. Called just before a reload. */
export function passPendingGameToNextPage(): void {
  history.replaceState({ ...history.state, handed: { build: GAME_BUILD, wish: pendingGame } }, '');
}

/**
 * Reads what the previous page has passed on. `isGameUpdated`: the game was updated since; `startPendingGame`: starts
 * the game that the player had asked for.
 */
export function takeOverPendingGame(): { isGameUpdated: boolean; startPendingGame?: () => void } {
  const { handed: received, ...otherState } = history.state ?? {};
  const parsed = v.safeParse(handoverSchema, received);
  if (!parsed.success) return { isGameUpdated: false };
  history.replaceState(otherState, '');
  const { build, wish: passedGame } = parsed.output;
  const isStillWanted =
    passedGame?.who === signedInAccountId() &&
    Math.abs(Date.now() - passedGame.at) < MAX_PENDING_TIME;
  if (isStillWanted) pendingGame = passedGame; // this page may have to reload, too
  return {
    isGameUpdated: build < GAME_BUILD,
    ...(isStillWanted && {
      startPendingGame: () => PENDING_GAME_STARTERS[passedGame.what]?.(passedGame.to),
    }),
  };
}
