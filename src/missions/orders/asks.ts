import { game } from '../../engine/core/game';
import { have } from '../../farm/bag';
import { falaGuest } from '../../places/neighbours/tonico';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { AWAITED } from '../../shell/market/trade';
import { campPortoTem } from '../chain/port-people';

// What each person in the port wants from the player now.

/** True if the player has everything that the order needs. */
export const pedPronto = (q: PortOrder) => q.t === 'recado' || have(q.k) >= q.n;

/** Accepted orders that ask for goods. */
export const pedTrazer = () =>
  porto.ped.list.flatMap((q) => (q.st === 1 && q.t === 'trazer' ? [q] : []));

AWAITED.porto = (k) => pedTrazer().reduce((sum, q) => sum + (q.k === k ? q.n : 0), 0);

/** The accepted message that this person is to hear. */
export const recadoPara = (i: number) =>
  porto.ped.list.find((q) => q.st === 1 && q.t === 'recado' && q.to === i);

/** The order that this person offers or has given. An offer is valid only on its day. */
export const pedidoDe = (i: number) =>
  porto.ped.list.find((q) => q.i === i && (q.st === 1 || (!q.st && porto.ped.day === game.day)));

/** True if the player can finish something with this person now. */
export const pedDeve = (i: number) =>
  !!recadoPara(i) || pedTrazer().some((q) => q.i === i && pedPronto(q));

/**
 * True if the person talks about their order now, not about missions. Missions come first, unless the order can be
 * finished now: otherwise a mission that the player has refused would block the order for good.
 */
export const pedVez = (i: number) => !falaGuest() && (!campPortoTem(i) || pedDeve(i));
