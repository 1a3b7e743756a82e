import { have, missingGoodsText } from '../../farm/bag';
import { itemDefOf } from '../../farm/items';
import {
  type BreakableTool,
  type ToolJob,
  toolBroken,
  toolDurOf,
  toolMax,
  toolTier,
  wearDefOf,
} from './wear';

/** The price of work on a tool: materials and coins. */
export interface Price {
  cost: Record<string, number>;
  coins: number;
}

/** Price of repairing a broken tool, by tier. For a worn tool, it is multiplied by the share of uses that are gone. */
const TOOL_FIX = [
  { wood: 4, coins: 8 },
  { wood: 6, ore: 'ferro', coins: 25 },
  { wood: 8, ore: 'ouro', coins: 60 },
] as const;
const SWORD_FIX = { wood: 3, ore: 'ferro', coins: 20 } as const;

/** Price of an upgrade by the tool's current tier, with its duration in seconds and the player level required. */
const UPGRADE_PRICES = [
  { cost: { ferro: 6 }, coins: 200, duration: 120, requiredLevel: 5 },
  { cost: { ouro: 5 }, coins: 500, duration: 240, requiredLevel: 12 },
] as const;

/** Factor for the wood and coins that a repair costs. Despite its name, it applies at the market, too. */
const CARP_DISCOUNT = 0.7;
/** Factor by which repairs and upgrades cost more at the market than in the player's own carpentry. */
export const MERCADO_MULT = 4;
/** A repair also needs ore if at least this share of the tool's uses is gone. */
const ORE_WEAR_SHARE = 0.34;

const workshopPriceFactor = (where: ToolJob['where']) => (where === 'carp' ? 1 : MERCADO_MULT);

const wornShare = (tool: BreakableTool) => 1 - toolDurOf(tool) / toolMax(tool);

/** Returns the normal price of a repair. `repairPriceForPlayer` changes it for players who lack the materials. */
export function toolFixCost(tool: BreakableTool, where: ToolJob['where']): Price {
  const priceRow = tool === 'espada' ? SWORD_FIX : (TOOL_FIX[toolTier(tool) - 1] ?? TOOL_FIX[0]);
  const missingShare = wornShare(tool);
  const factor = workshopPriceFactor(where);
  const scalePrice = (count: number) =>
    Math.max(1, Math.ceil(count * missingShare * (CARP_DISCOUNT * factor)));
  const ore = 'ore' in priceRow && missingShare >= ORE_WEAR_SHARE ? { [priceRow.ore]: factor } : {};
  return {
    cost: { madeira: scalePrice(priceRow.wood), ...ore },
    coins: scalePrice(priceRow.coins),
  };
}

export const lacksGoods = ({ cost }: Price) =>
  Object.entries(cost).some(([item, count]) => have(item) < count);

/**
 * Returns the price of a repair for this player. A player with a broken axe can't get wood, so for broken tools the
 * market also accepts coins for missing materials; a simple tool then costs as much as a new one.
 */
export function repairPriceForPlayer(tool: BreakableTool, where: ToolJob['where']): Price {
  const listPrice = toolFixCost(tool, where);
  if (where === 'carp' || !toolBroken(tool) || !lacksGoods(listPrice)) return listPrice;
  if (toolTier(tool) === 1) return { cost: {}, coins: wearDefOf(tool).price };
  const price: Price = { cost: {}, coins: listPrice.coins };
  for (const [item, count] of Object.entries(listPrice.cost)) {
    const ownedCount = Math.min(count, have(item));
    if (ownedCount) price.cost[item] = ownedCount;
    price.coins +=
      (count - ownedCount) * (itemDefOf(item)?.orderPrice ?? itemDefOf(item)?.sell ?? 0);
  }
  return price;
}

/** Returns the duration of a repair, in seconds. */
export const toolFixSec = (tool: BreakableTool) =>
  toolBroken(tool) ? 60 : Math.round(15 + 45 * wornShare(tool));

/**
 * Returns the price and duration of a tool's next upgrade, and the player level required. Returns null for golden
 * tools, which have the highest tier, and for the sword, whose upgrades are sold at the market.
 */
export function toolUpCost(tool: BreakableTool, where: ToolJob['where']) {
  const priceRow = tool === 'espada' ? undefined : UPGRADE_PRICES[toolTier(tool) - 1];
  if (!priceRow) return null;
  const factor = workshopPriceFactor(where);
  const cost = Object.fromEntries(
    Object.entries(priceRow.cost).map(([item, count]) => [item, count * factor]),
  );
  return { ...priceRow, cost, coins: priceRow.coins * factor };
}

/** Returns what the player lacks for a price, like "2 madeiras e 5 moedas", or '' if nothing is missing. */
export const toolMiss = ({ cost, coins }: Price): string => missingGoodsText(cost, coins);
