import * as v from 'valibot';
import { integer, lenientList, orDefault, text } from '../../engine/core/outside';
import { isGoods } from '../../farm/items';

// Orders that the townspeople have given the player, and how they are saved.

/** An order: bring goods, or take a message to another person in the port. */
export type PortOrder = {
  /** index of the person who gives the order */
  i: number;
  /** reward, fixed when the order is created */
  R: { coins: number; xp: number };
  /** offered, accepted, or done but not yet rewarded */
  st: 0 | 1 | 2;
} & (
  | {
      t: 'trazer';
      /** index of the person's wish (0 to 3), item and number */
      v: number;
      k: string;
      n: number;
    }
  | {
      t: 'recado';
      /** index of the person who gets the message */
      to: number;
    }
);

export interface OrderBook {
  /** day of the last draw, even if it brought no order, and first day on which the next order may appear */
  day: number;
  livre: number;
  /** index of the person whose order was finished last; -1 if none */
  ult: number;
  /** at most one offer, and all accepted orders */
  list: PortOrder[];
}

export const createOrderBook = (): OrderBook => ({ day: -1, livre: 0, ult: -1, list: [] });

/** Only the first eight of the townspeople give orders. */
const personIndex = integer(0, 7);
const item = v.pipe(
  text(40),
  v.check((k) => k === 'madeira' || isGoods(k)),
);
const state = v.pipe(
  orDefault(integer(), 0),
  v.transform((st) => Math.min(st, 2) as PortOrder['st']),
);
const coins = orDefault(integer(0, 1e5), 0);
const xp = orDefault(integer(0, 1e4), 0);

/** Saved form: [person, 1 for a message, wish, item, number, recipient, coins, XP, state] */
const savedOrder = v.union([
  v.pipe(
    v.tuple([
      personIndex,
      v.literal(0),
      integer(0, 3),
      item,
      integer(1, 999),
      v.any(),
      coins,
      xp,
      state,
    ]),
    v.transform(
      ([i, , wish, k, n, , coins, xp, st]): PortOrder => ({
        i,
        t: 'trazer',
        v: wish,
        k,
        n,
        st,
        R: { coins, xp },
      }),
    ),
  ),
  v.pipe(
    v.tuple([personIndex, v.literal(1), v.any(), v.any(), v.any(), personIndex, coins, xp, state]),
    v.transform(
      ([i, , , , , to, coins, xp, st]): PortOrder => ({ i, t: 'recado', to, st, R: { coins, xp } }),
    ),
  ),
]);

/** Keeps only the first offer: older saved games could have several. */
const keepOneOffer = (list: PortOrder[]) => {
  const offer = list.find(({ st }) => !st);
  return list.filter((q) => q.st || q === offer);
};

export const pedLoad = v.pipe(
  v.object({
    d: orDefault(integer(-1), -1),
    v: orDefault(integer(), 0),
    u: orDefault(integer(-1), -1),
    l: orDefault(v.pipe(lenientList(savedOrder), v.transform(keepOneOffer)), []),
  }),
  v.transform(({ d, v, u, l }): OrderBook => ({ day: d, livre: v, ult: u, list: l })),
);

export const pedSave = ({ day, livre, ult, list }: OrderBook) => ({
  d: day,
  v: livre,
  u: ult,
  l: list.map((q) => {
    const what = q.t === 'trazer' ? [0, q.v, q.k, q.n, -1] : [1, 0, '', 0, q.to];
    return [q.i, ...what, q.R.coins, q.R.xp, q.st];
  }),
});
