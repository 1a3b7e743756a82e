import { game } from '../../engine/core/game';
import { effectForActingPlayer } from '../../engine/core/player-effects';
import { mulberry32 } from '../../engine/core/random';
import { runLater } from '../../engine/core/timers';
import { bannerWhenFree } from '../../engine/effects/banner';
import { isCrop } from '../../engine/world/crop-kinds';
import { have } from '../../farm/bag';
import { deed } from '../../farm/deed';
import { countCookablePortions } from '../../farm/interior/recipes';
import { itemCountText, itemDefOf } from '../../farm/items';
import { ORE } from '../../places/mine/veins';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { cropOnTheTable, marketUnlocked } from '../../production/market/producible-items';
import { sellPrice } from '../../shell/market/trade';
import { profile } from '../../shell/profile/profile';
import { campPortoTem } from '../chain/port-people';
import { PED_DADOS, pedD, pedNome } from './residents';

// Chooses the port's order of the day at random: who asks, and for what. The random generator is seeded by the day.

/** Maximum number of orders accepted at the same time. */
const PED_MAX = 1;
/** Share of orders that are messages instead of goods. */
const MESSAGE_SHARE = 0.3;
/** Player level from which orders stop growing. */
const MAX_ORDER_GROWTH_LEVEL = 20;
/** Share by which the amount of goods in an order grows with each player level: 0.02 is 2 %. */
const ORDER_GROWTH_PER_LEVEL = 0.02;

/** Value, in coins, of an item that the market doesn't buy. */
const DEFAULT_VALUE = 10;

/** Value of one item, in coins, from which an order's reward is calculated. */
export const pedVal = (item: string) =>
  Math.max(0, sellPrice(item)) || (itemDefOf(item)?.orderPrice ?? DEFAULT_VALUE);

/** True for goods from the mine and the forest, which the player can always get. */
const isAlwaysAvailable = (item: string) => Object.hasOwn(ORE, item) || item === 'cogumelo';

/** True if the player has `count` of this item, or can get them at present. */
export function pedPossivel(item: string, count: number): boolean {
  if (have(item) >= count || isAlwaysAvailable(item)) return true;
  return isCrop(item) ? cropOnTheTable(item) : marketUnlocked(true).includes(item);
}

/**
 * Creates this person's order. `random` is seeded by the day, so all players get the same order as long as the sequence
 * of its calls never changes.
 */
export function pedNova(personIndex: number, random: () => number): PortOrder {
  const resident = pedD(personIndex);
  const growthLevel = Math.min(profile.lvl, MAX_ORDER_GROWTH_LEVEL);
  const createMessage = (): PortOrder => ({
    giverIndex: personIndex,
    kind: 'recado',
    recipientIndex: resident.messagePartnerIndex,
    state: 0,
    reward: { coins: 45 + 3 * growthLevel, xp: 18 },
  });
  if (random() < MESSAGE_SHARE) return createMessage();
  const firstWishIndex = Math.floor(4 * random());
  for (let tries = 0; tries < 4; tries++) {
    const wishIndex = (firstWishIndex + tries) % 4;
    const { item, countRange } = resident.wishes[wishIndex] as (typeof resident.wishes)[0];
    const [minCount, maxCount] = countRange;
    const baseCount = minCount + Math.floor(random() * (maxCount - minCount + 1));
    const count = Math.max(1, Math.round(baseCount * (1 + ORDER_GROWTH_PER_LEVEL * growthLevel)));
    if (!pedPossivel(item, count)) continue;
    const coins = 5 * Math.round((pedVal(item) * count * 1.6) / 5) + 20;
    return {
      giverIndex: personIndex,
      kind: 'trazer',
      wishIndex,
      item,
      count,
      state: 0,
      reward: { coins, xp: 10 + 2 * count },
    };
  }
  return createMessage();
}

/** Number of accepted orders. `porto.ped` also contains the one that is on offer. */
export const pedAceitos = () => porto.ped.list.filter(({ state }) => state).length;
export const hasMaxOrders = () => pedAceitos() >= PED_MAX;

/**
 * Seconds until the message about a cancelled order appears. Orders are usually cancelled when the player arrives in
 * the port, and the port's name is shown first.
 */
const CANCELLATION_MESSAGE_DELAY = 1.5;

/** Tells the player who had accepted the order why it was cancelled. */
const showCancelledOrder = effectForActingPlayer(
  'pedidoCancelado',
  (title: string, reason: string): void => {
    runLater(CANCELLATION_MESSAGE_DELAY, () => bannerWhenFree(title, reason));
  },
);

/**
 * Cancels an order if its goods can't be got any more, because it would block all later ones. Returns true if it did.
 */
function cancelIfImpossible(order: PortOrder): boolean {
  if (order.state !== 1 || order.kind !== 'trazer' || pedPossivel(order.item, order.count))
    return false;
  if (have(order.item) + countCookablePortions(order.item) >= order.count) return false;
  const reason = `Por agora não dá para conseguir ${itemCountText(order.count, order.item)}`;
  showCancelledOrder(`Pedido de ${pedNome(order.giverIndex)} cancelado`, reason);
  return true;
}

const chooseOrder = deed('pedGera', {}, () => {
  const { ped } = porto;
  const { day } = game;
  if (ped.day === day) return;
  ped.day = day;
  ped.list = ped.list.filter((order) => order.state && !cancelIfImpossible(order));
  if (ped.list.length || day < ped.nextOrderDay) return;
  const random = mulberry32(day * 7919 + 101);
  const allPeople = [...PED_DADOS.keys()];
  const availablePeople = allPeople.filter(
    (personIndex) => personIndex !== ped.lastGiverIndex && !campPortoTem(personIndex),
  );
  const candidates = availablePeople.length ? availablePeople : allPeople;
  ped.list.push(pedNova(candidates[Math.floor(random() * candidates.length)] ?? 0, random));
});

/** Chooses the day's order, if that hasn't happened yet. */
export function pedGera(): void {
  if (porto.ped.day !== game.day) chooseOrder({});
}
