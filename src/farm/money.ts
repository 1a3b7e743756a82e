import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { whole } from '../engine/core/outside';
import { fieldSection } from '../engine/core/section';
import { SHARED, shared } from './shared';

/** `what` names what was sold in the cash book. */
export const earn = hook((n: number, _why: string, _what?: string): void => {
  if (n > 0) game.coins += n;
});

/** Callers look first whether the coins suffice. `what` names the purchase in the cash book. */
export const spend = hook((n: number, _why: string, _what?: string): void => {
  if (n > 0) game.coins -= n;
});

/** Gives back what was spent for a reason. */
export const refund = hook((n: number, _why: string): void => {
  if (n > 0) game.coins += n;
});

/** What the game counts of a player's deeds; rooms further up declare their own. */
export interface Counters {
  arvores: number;
  cervos: number;
  colheitas: number;
  gosmas: number;
  levados: number;
  obras: number;
  pedras: number;
  pratos: number;
  produtos: number;
  rainhas: number;
}
export type Counter = keyof Counters;

/** Counts a deed and gives its experience. */
export const reward = hook((_of: Counter, _xp: number, _n?: number): void => {});

export const addXp = hook((_xp: number): void => {});

export const coinsSection = fieldSection(game, 'coins', whole(), 50, 'purse');

SHARED.$ = shared({
  now: () => Math.round(game.coins),
  read: whole(),
  take: (coins) => {
    game.coins = coins;
  },
});
