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

AWAITED.porto = (k) => {
  const waits = (q: PortOrder) => (q.st === 1 && q.t === 'trazer' && q.k === k ? q.n : 0);
  return porto.ped.list.reduce((sum, q) => sum + waits(q), 0);
};

/** The message that somebody is to hear. */
export const recadoPara = (i: number) =>
  porto.ped.list.find((q) => q.st === 1 && q.t === 'recado' && q.to === i);

/** What somebody offers or waits for; an offer is good on its day only. */
export const pedidoDe = (i: number) =>
  porto.ped.list.find((q) => q.i === i && (q.st === 1 || (!q.st && porto.ped.day === game.day)));

/** He can get now what he waits for. That goes before any mission: a refused one would stay in its way. */
export const pedDeve = (i: number) =>
  !!recadoPara(i) ||
  porto.ped.list.some((q) => q.i === i && q.st === 1 && q.t === 'trazer' && pedPronto(q));

/**
 * The mark over somebody's head: '!' he has something to ask, 'espera' he waits for it, '✓' the
 * player has it all, '✉' the player has a message for him; '' none.
 */
export function pedKind(i: number): '!' | 'espera' | '✓' | '✉' | '' {
  if (falaGuest() || (campPortoTem(i) && !pedDeve(i))) return '';
  if (recadoPara(i)) return '✉';
  const q = pedidoDe(i);
  if (!q?.st) return q ? '!' : '';
  if (q.t === 'recado') return '';
  return pedPronto(q) ? '✓' : 'espera';
}
