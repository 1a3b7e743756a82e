import { game } from '../../engine/core/game';
import { have } from '../../farm/bag';
import { falaGuest } from '../../places/neighbours/tonico';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { AWAITED } from '../../shell/market/trade';
import { campPortoTem } from '../chain/port-people';

// What each of the port's people has for the player now.

/** The player has all that it needs. */
export const pedPronto = (q: PortOrder) => q.t === 'recado' || have(q.k) >= q.n;

/** Those whose goods somebody waits for. */
export const pedTrazer = () =>
  porto.ped.list.flatMap((q) => (q.st === 1 && q.t === 'trazer' ? [q] : []));

AWAITED.porto = (k) => pedTrazer().reduce((sum, q) => sum + (q.k === k ? q.n : 0), 0);

/** The message that somebody is to hear. */
export const recadoPara = (i: number) =>
  porto.ped.list.find((q) => q.st === 1 && q.t === 'recado' && q.to === i);

/** What somebody offers or waits for; an offer is good on its day only. */
export const pedidoDe = (i: number) =>
  porto.ped.list.find((q) => q.i === i && (q.st === 1 || (!q.st && porto.ped.day === game.day)));

/** He can get now what he waits for. */
export const pedDeve = (i: number) =>
  !!recadoPara(i) || pedTrazer().some((q) => q.i === i && pedPronto(q));

/**
 * It is his order's turn. What the chain of missions wants of him goes first, unless he can get what he
 * waits for: a refused mission would stay in its way.
 */
export const pedVez = (i: number) => !falaGuest() && (!campPortoTem(i) || pedDeve(i));
