import { have, missingText } from '../../farm/bag';
import { itemOf } from '../../farm/items';
import {
  type ToolJob,
  toolBroken,
  toolDurOf,
  toolMax,
  toolTier,
  type WearTool,
  wearDefOf,
} from './wear';

/** Materials and coins. */
export interface Price {
  cost: Record<string, number>;
  coins: number;
}

/** Price of repairing a broken tool, by tier. A worn tool costs the share that is worn. */
const TOOL_FIX = [
  { madeira: 4, coins: 8 },
  { madeira: 6, ore: 'ferro', coins: 25 },
  { madeira: 8, ore: 'ouro', coins: 60 },
] as const;
const SWORD_FIX = { madeira: 3, ore: 'ferro', coins: 20 } as const;

/** Price of an upgrade by the tool's current tier, with its duration in seconds and the player level required. */
const UPGRADE_PRICES = [
  { cost: { ferro: 6 }, coins: 200, sec: 120, lvl: 5 },
  { cost: { ouro: 5 }, coins: 500, sec: 240, lvl: 12 },
] as const;

/** Factor for the price of all repairs, and how many times as much the market charges as the farm's own carpentry. */
const CARP_DISCOUNT = 0.7;
export const MERCADO_MULT = 4;
/** Share of wear from which a repair also needs ore. */
const ORE_WEAR_SHARE = 0.34;

const marketFactor = (where: ToolJob['where']) => (where === 'carp' ? 1 : MERCADO_MULT);

const wornShare = (tool: WearTool) => 1 - toolDurOf(tool) / toolMax(tool);

/** Returns the list price of a repair. */
export function toolFixCost(tool: WearTool, where: ToolJob['where']): Price {
  const row = tool === 'espada' ? SWORD_FIX : (TOOL_FIX[toolTier(tool) - 1] ?? TOOL_FIX[0]);
  const f = wornShare(tool);
  const m = marketFactor(where);
  const part = (n: number) => Math.max(1, Math.ceil(n * f * (CARP_DISCOUNT * m)));
  const ore = 'ore' in row && f >= ORE_WEAR_SHARE ? { [row.ore]: m } : {};
  return { cost: { madeira: part(row.madeira), ...ore }, coins: part(row.coins) };
}

export const lacksGoods = ({ cost }: Price) => Object.entries(cost).some(([k, n]) => have(k) < n);

/**
 * Returns the price of a repair for this player. A player with a broken axe can't get wood, so for broken tools the
 * market also accepts coins for missing materials; a simple tool then costs as much as a new one.
 */
export function toolFixPrice(tool: WearTool, where: ToolJob['where']): Price {
  const list = toolFixCost(tool, where);
  if (where === 'carp' || !toolBroken(tool) || !lacksGoods(list)) return list;
  if (toolTier(tool) === 1) return { cost: {}, coins: wearDefOf(tool).price };
  const price: Price = { cost: {}, coins: list.coins };
  for (const [k, n] of Object.entries(list.cost)) {
    const own = Math.min(n, have(k));
    if (own) price.cost[k] = own;
    price.coins += (n - own) * (itemOf(k)?.worth ?? itemOf(k)?.sell ?? 0);
  }
  return price;
}

/** Returns the duration of a repair, in seconds. */
export const toolFixSec = (tool: WearTool) =>
  toolBroken(tool) ? 60 : Math.round(15 + 45 * wornShare(tool));

/** Returns the price of a tool's next tier, or null for the sword and for golden tools. */
export function toolUpCost(tool: WearTool, where: ToolJob['where']) {
  const row = tool === 'espada' ? undefined : UPGRADE_PRICES[toolTier(tool) - 1];
  if (!row) return null;
  const m = marketFactor(where);
  const cost = Object.fromEntries(Object.entries(row.cost).map(([k, n]) => [k, n * m]));
  return { ...row, cost, coins: row.coins * m };
}

/** Returns what the player lacks, like "2 madeiras e 5 moedas", or '' if the price can be paid. */
export const toolMiss = ({ cost, coins }: Price): string => missingText(cost, coins);
