import { game } from '../../engine/core/game';
import { runLater } from '../../engine/core/later';
import { mulberry32 } from '../../engine/core/random';
import { playerEffect } from '../../engine/core/shown';
import { bannerWhenFree } from '../../engine/effects/banner';
import { isCrop } from '../../engine/world/crop-kinds';
import { have } from '../../farm/bag';
import { deed } from '../../farm/deed';
import { countPortions } from '../../farm/interior/recipes';
import { itemCountText, itemOf } from '../../farm/items';
import { ORE } from '../../places/mine/veins';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { cropOnTheTable, marketUnlocked } from '../../production/market/known';
import { sellPrice } from '../../shell/market/trade';
import { profile } from '../../shell/profile/profile';
import { campPortoTem } from '../chain/port-people';
import { PED_DADOS, pedD, pedNome } from './residents';

// Draws the port's order of the day: who asks, and for what. The random generator is seeded by the day.

/** Maximum number of orders accepted at the same time. */
const PED_MAX = 1;
/** Share of orders that are messages instead of goods. */
const MESSAGE_SHARE = 0.3;
/** Player level from which orders stop growing. */
const MAX_GROWTH_LEVEL = 20;
/** Growth of an order's amount with each player level. */
const GROWTH_PER_LEVEL = 0.02;

/** Value of an item that the market doesn't buy. */
const DEFAULT_VALUE = 10;

/** Value of one item, from which an order's reward is calculated. */
export const pedVal = (k: string) =>
  Math.max(0, sellPrice(k)) || (itemOf(k)?.worth ?? DEFAULT_VALUE);

/** True for goods from the mine and the forest, which the player can always get. */
const isFound = (k: string) => Object.hasOwn(ORE, k) || k === 'cogumelo';

/** True if the player has `n` of this item, or can get them at present. */
export function pedPossivel(k: string, n: number): boolean {
  if (have(k) >= n || isFound(k)) return true;
  return isCrop(k) ? cropOnTheTable(k) : marketUnlocked(true).includes(k);
}

/** Creates an order for this person. `random` is the random generator; the order of its calls must stay the same. */
export function pedNova(i: number, random: () => number): PortOrder {
  const who = pedD(i);
  const lvl = Math.min(profile.lvl, MAX_GROWTH_LEVEL);
  const message = (): PortOrder => ({
    i,
    t: 'recado',
    to: who.par,
    st: 0,
    R: { coins: 45 + 3 * lvl, xp: 18 },
  });
  if (random() < MESSAGE_SHARE) return message();
  const first = Math.floor(4 * random());
  for (let turn = 0; turn < 4; turn++) {
    const v = (first + turn) % 4;
    const { k, n: range } = who.itens[v] as (typeof who.itens)[0];
    const [least, most] = range;
    const base = least + Math.floor(random() * (most - least + 1));
    const n = Math.max(1, Math.round(base * (1 + GROWTH_PER_LEVEL * lvl)));
    if (!pedPossivel(k, n)) continue;
    const coins = 5 * Math.round((pedVal(k) * n * 1.6) / 5) + 20;
    return { i, t: 'trazer', v, k, n, st: 0, R: { coins, xp: 10 + 2 * n } };
  }
  return message();
}

/** Number of accepted orders. */
export const pedAceitos = () => porto.ped.list.filter(({ st }) => st).length;
export const hasMaxOrders = () => pedAceitos() >= PED_MAX;

/** Seconds after the player's arrival in the port until a message appears, so that the port's name is shown first. */
const ARRIVAL_DELAY = 1.5;

/** Tells the player who had accepted the order why it was cancelled. */
const showCancelled = playerEffect('pedidoCancelado', (title: string, why: string): void => {
  runLater(ARRIVAL_DELAY, () => bannerWhenFree(title, why));
});

/**
 * Cancels an order if its goods can't be got any more, because it would block all later ones. Returns true if it did.
 */
function cancelIfImpossible(order: PortOrder): boolean {
  if (order.st !== 1 || order.t !== 'trazer' || pedPossivel(order.k, order.n)) return false;
  if (have(order.k) + countPortions(order.k) >= order.n) return false;
  const why = `Por agora não dá para conseguir ${itemCountText(order.n, order.k)}`;
  showCancelled(`Pedido de ${pedNome(order.i)} cancelado`, why);
  return true;
}

const drawOrder = deed('pedGera', {}, () => {
  const { ped } = porto;
  const { day } = game;
  if (ped.day === day) return;
  ped.day = day;
  ped.list = ped.list.filter((order) => order.st && !cancelIfImpossible(order));
  if (ped.list.length || day < ped.livre) return;
  const random = mulberry32(day * 7919 + 101);
  const all = [...PED_DADOS.keys()];
  const free = all.filter((i) => i !== ped.ult && !campPortoTem(i));
  const those = free.length ? free : all;
  ped.list.push(pedNova(those[Math.floor(random() * those.length)] ?? 0, random));
});

/** Draws the day's order, if that hasn't happened yet. */
export function pedGera(): void {
  if (porto.ped.day !== game.day) drawOrder({});
}
