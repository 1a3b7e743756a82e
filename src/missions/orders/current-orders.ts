import { game } from '../../engine/core/game';
import { have } from '../../farm/bag';
import { falaGuest } from '../../places/neighbours/tonico';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { RESERVED_AMOUNT_GETTERS } from '../../shell/market/trade';
import { campPortoTem } from '../chain/port-people';

// What each person in the port wants from the player now. `porto.ped` contains the port's orders ("pedidos").

/** True if the player has everything that the order needs. */
export const isOrderReady = (order: PortOrder) =>
  order.kind === 'recado' || have(order.item) >= order.count;

/** Accepted orders that ask for goods. */
export const goodsOrders = () =>
  porto.ped.list.flatMap((order) => (order.state === 1 && order.kind === 'trazer' ? [order] : []));

RESERVED_AMOUNT_GETTERS.porto = (item) =>
  goodsOrders().reduce((sum, order) => sum + (order.item === item ? order.count : 0), 0);

/** Returns the accepted order to bring a message to this person, if there is one. */
export const messageOrderFor = (personIndex: number) =>
  porto.ped.list.find(
    (order) => order.state === 1 && order.kind === 'recado' && order.recipientIndex === personIndex,
  );

/** The order that this person offers or has given. An offer is valid only on its day. */
export const orderGivenBy = (personIndex: number) =>
  porto.ped.list.find(
    (order) =>
      order.giverIndex === personIndex &&
      (order.state === 1 || (!order.state && porto.ped.day === game.day)),
  );

/** True if the player can deliver something to this person: the goods of their order, or a message for them. */
export const canFinishOrder = (personIndex: number) =>
  !!messageOrderFor(personIndex) ||
  goodsOrders().some((order) => order.giverIndex === personIndex && isOrderReady(order));

/**
 * True if the person talks about their order now, not about missions. Missions come first, unless the order can be
 * finished now: otherwise a mission that the player has refused would block the order for good.
 */
export const shouldTalkAboutOrder = (personIndex: number) =>
  !falaGuest() && (!campPortoTem(personIndex) || canFinishOrder(personIndex));
