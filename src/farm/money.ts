import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { integer } from '../engine/core/schemas';
import { fieldSection } from '../engine/core/section';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from './shared';

/** Gives the player coins. `_reason` and `_item`, which was sold, are for the cash book. */
export const earn = hook((coins: number, _reason: string, _item?: string): void => {
  if (coins > 0) game.coins += coins;
});

/**
 * Takes coins from the player. Callers first check that there are enough. `_reason` and `_item`, which was bought, are
 * for the cash book.
 */
export const spend = hook((coins: number, _reason: string, _item?: string): void => {
  if (coins > 0) game.coins -= coins;
});

/** Gives back coins that the player spent for the given reason. */
export const refund = hook((coins: number, _reason: string): void => {
  if (coins > 0) game.coins += coins;
});

/** Counters of what the player has done, such as felled trees. Modules of upper layers declare their own. */
export interface Counters {
  /** felled trees */
  arvores: number;
  /** killed deer */
  cervos: number;
  /** harvests of crops and fruit trees */
  colheitas: number;
  /** defeated haunts (night creatures), except werewolves */
  gosmas: number;
  /** animals that haunts (night creatures) have carried away */
  levados: number;
  /** finished buildings and renovations */
  obras: number;
  /** broken rocks */
  pedras: number;
  /** cooked portions */
  pratos: number;
  /** products collected from animals and beehives */
  produtos: number;
  /** defeated werewolves */
  rainhas: number;
}
export type CounterKey = keyof Counters;

/** Increases a counter and gives the player experience. */
export const reward = hook((_counter: CounterKey, _xp: number, _count?: number): void => {});

/** Gives the player experience points. */
export const addXp = hook((_xp: number): void => {});

export const coinsSection = fieldSection(game, 'coins', integer(), 50, 'purse');

/** Synchronises the farm's coins. */
STATES_BY_MESSAGE_KEY.$ = defineSyncedState({
  getState: () => Math.round(game.coins),
  schema: integer(),
  applyState: (coins) => {
    game.coins = coins;
  },
});
