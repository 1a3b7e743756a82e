import * as v from 'valibot';
import { integer, listSkippingInvalid, orDefault, text } from '../../engine/core/schemas';
import { isGoods } from '../../farm/items';

// Orders that the townspeople have given the player, and how they are saved.

/** An order: bring goods ("trazer"), or take a message to another person in the port ("recado"). */
export type PortOrder = {
  /** index of the person who gives the order */
  giverIndex: number;
  /** reward, fixed when the order is created */
  reward: { coins: number; xp: number };
  /** 0: offered, 1: accepted, 2: delivered; the reward follows after the person's thanks */
  state: 0 | 1 | 2;
} & (
  | {
      kind: 'trazer';
      /** index among the four `wishes` of the person who gives the order */
      wishIndex: number;
      item: string;
      count: number;
    }
  | {
      kind: 'recado';
      /** index of the person who gets the message */
      recipientIndex: number;
    }
);

export interface OrderBook {
  /** day on which it was last decided at random whether somebody has a new order */
  day: number;
  /** first day on which the next order can appear */
  nextOrderDay: number;
  /** index of the person whose order was finished last; -1 if none */
  lastGiverIndex: number;
  /** at most one offer, and all accepted orders */
  list: PortOrder[];
}

export const createOrderBook = (): OrderBook => ({
  day: -1,
  nextOrderDay: 0,
  lastGiverIndex: -1,
  list: [],
});

/** Only the first eight of the townspeople give orders. */
const personIndexSchema = integer(0, 7);
const itemSchema = v.pipe(
  text(40),
  v.check((item) => item === 'madeira' || isGoods(item)),
);
const stateSchema = v.pipe(
  orDefault(integer(), 0),
  v.transform((state) => Math.min(state, 2) as PortOrder['state']),
);
const coinsSchema = orDefault(integer(0, 1e5), 0);
const xpSchema = orDefault(integer(0, 1e4), 0);

/**
 * An order in the saved game: [giver, kind, wish, item, count, recipient, coins, XP, state].
 * Kind 0 is an order for goods, which has no recipient. Kind 1 is a message, which has no wish, item and count.
 */
const orderSchema = v.union([
  v.pipe(
    v.tuple([
      personIndexSchema,
      v.literal(0),
      integer(0, 3),
      itemSchema,
      integer(1, 999),
      v.any(),
      coinsSchema,
      xpSchema,
      stateSchema,
    ]),
    v.transform(
      ([giverIndex, , wishIndex, item, count, , coins, xp, state]): PortOrder => ({
        giverIndex,
        kind: 'trazer',
        wishIndex,
        item,
        count,
        state,
        reward: { coins, xp },
      }),
    ),
  ),
  v.pipe(
    v.tuple([
      personIndexSchema,
      v.literal(1),
      v.any(),
      v.any(),
      v.any(),
      personIndexSchema,
      coinsSchema,
      xpSchema,
      stateSchema,
    ]),
    v.transform(
      ([giverIndex, , , , , recipientIndex, coins, xp, state]): PortOrder => ({
        giverIndex,
        kind: 'recado',
        recipientIndex,
        state,
        reward: { coins, xp },
      }),
    ),
  ),
]);

/** Keeps only the first offer: older saved games could have several. */
const keepOneOffer = (orders: PortOrder[]) => {
  const offer = orders.find(({ state }) => !state);
  return orders.filter((order) => order.state || order === offer);
};

/**
 * Reads the saved order book. Its keys are `d` for `day`, `v` for `nextOrderDay`, `u` for `lastGiverIndex`, and `l` for
 * the list of orders.
 */
export const pedLoad = v.pipe(
  v.object({
    d: orDefault(integer(-1), -1),
    v: orDefault(integer(), 0),
    u: orDefault(integer(-1), -1),
    l: orDefault(v.pipe(listSkippingInvalid(orderSchema), v.transform(keepOneOffer)), []),
  }),
  v.transform(
    ({ d, v, u, l }): OrderBook => ({ day: d, nextOrderDay: v, lastGiverIndex: u, list: l }),
  ),
);

export const pedSave = ({
  day: lastDrawDay,
  nextOrderDay,
  lastGiverIndex,
  list: orders,
}: OrderBook) => ({
  d: lastDrawDay,
  v: nextOrderDay,
  u: lastGiverIndex,
  l: orders.map((order) => {
    const details =
      order.kind === 'trazer'
        ? [0, order.wishIndex, order.item, order.count, -1]
        : [1, 0, '', 0, order.recipientIndex];
    return [order.giverIndex, ...details, order.reward.coins, order.reward.xp, order.state];
  }),
});
