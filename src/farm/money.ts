import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { integer } from '../engine/core/outside';
import { fieldSection } from '../engine/core/section';
import { SHARED, shared } from './shared';

/** Adds coins. In the cash book, `_what` names what was sold. */
export const earn = hook((n: number, _why: string, _what?: string): void => {
  if (n > 0) game.coins += n;
});

/** Removes coins; callers check first that there are enough. In the cash book, `_what` names the purchase. */
export const spend = hook((n: number, _why: string, _what?: string): void => {
  if (n > 0) game.coins -= n;
});

/** Gives back coins that were spent for this reason. */
export const refund = hook((n: number, _why: string): void => {
  if (n > 0) game.coins += n;
});

/** Statistics of what the player has done. Modules of upper layers declare their own. */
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

/** Increases a counter and gives the player experience. */
export const reward = hook((_of: Counter, _xp: number, _n?: number): void => {});

export const addXp = hook((_xp: number): void => {});

export const coinsSection = fieldSection(game, 'coins', integer(), 50, 'purse');

SHARED.$ = shared({
  now: () => Math.round(game.coins),
  read: integer(),
  take: (coins) => {
    game.coins = coins;
  },
});
