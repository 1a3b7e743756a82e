import * as v from 'valibot';
import { or, rows, text, whole } from '../../engine/core/outside';
import { isGoods } from '../../farm/items';

// What the port's people have asked of a player, and its form in the saved game.

/** What somebody of the port wants: goods, or a message taken to somebody else there. */
export type PortOrder = {
  /** who asks, by his number */
  i: number;
  /** fixed when he thought of it */
  R: { coins: number; xp: number };
  /** on offer, accepted, or done and not yet thanked for */
  st: 0 | 1 | 2;
} & (
  | {
      t: 'trazer';
      /** which of his four wishes it is, the item, and how many */
      v: number;
      k: string;
      n: number;
    }
  | {
      t: 'recado';
      /** who is to hear it */
      to: number;
    }
);

export interface PedBook {
  /** the day on which somebody was last chosen, and the first one on which the next may be */
  day: number;
  livre: number;
  /** whose order was done last; -1: nobody's */
  ult: number;
  /** one offer at the most, and what was accepted */
  list: PortOrder[];
}

export const newPed = (): PedBook => ({ day: -1, livre: 0, ult: -1, list: [] });

/** Those who have orders are the first eight of the port's people. */
const person = whole(0, 7);
const item = v.pipe(
  text(40),
  v.check((k) => k === 'madeira' || isGoods(k)),
);
const state = v.pipe(
  or(whole(), 0),
  v.transform((st) => Math.min(st, 2) as PortOrder['st']),
);
const coins = or(whole(0, 1e5), 0);
const xp = or(whole(0, 1e4), 0);

/** [who, 1 for a message, wish, item, how many, to whom, coins, experience, state] */
const order = v.union([
  v.pipe(
    v.tuple([person, v.literal(0), whole(0, 3), item, whole(1, 999), v.any(), coins, xp, state]),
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
    v.tuple([person, v.literal(1), v.any(), v.any(), v.any(), person, coins, xp, state]),
    v.transform(
      ([i, , , , , to, coins, xp, st]): PortOrder => ({ i, t: 'recado', to, st, R: { coins, xp } }),
    ),
  ),
]);

/** Older games could hold several offers of one day: the first one stays. */
const oneOffer = (list: PortOrder[]) => {
  const offer = list.find(({ st }) => !st);
  return list.filter((q) => q.st || q === offer);
};

export const pedLoad = v.pipe(
  v.object({
    d: or(whole(-1), -1),
    v: or(whole(), 0),
    u: or(whole(-1), -1),
    l: or(v.pipe(rows(order), v.transform(oneOffer)), []),
  }),
  v.transform(({ d, v, u, l }): PedBook => ({ day: d, livre: v, ult: u, list: l })),
);

export const pedSave = ({ day, livre, ult, list }: PedBook) => ({
  d: day,
  v: livre,
  u: ult,
  l: list.map((q) => {
    const what = q.t === 'trazer' ? [0, q.v, q.k, q.n, -1] : [1, 0, '', 0, q.to];
    return [q.i, ...what, q.R.coins, q.R.xp, q.st];
  }),
});
