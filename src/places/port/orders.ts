import * as v from 'valibot';
import { or, rows, text, whole } from '../../engine/core/outside';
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

export interface PedBook {
  /** day of the last new order, and first day on which the next one may appear */
  day: number;
  livre: number;
  /** index of the person whose order was finished last; -1 if none */
  ult: number;
  /** at most one offer, and all accepted orders */
  list: PortOrder[];
}

export const newPed = (): PedBook => ({ day: -1, livre: 0, ult: -1, list: [] });

/** Only the first eight of the townspeople give orders. */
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

/** Saved form: [person, 1 for a message, wish, item, number, recipient, coins, XP, state] */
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

/** Keeps only the first offer: older saved games could have several. */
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
