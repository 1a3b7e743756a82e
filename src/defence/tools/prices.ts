import { have, missingText } from '../../farm/bag';
import { itemOf } from '../../farm/items';
import {
  type ToolJob,
  toolBroken,
  toolDurOf,
  toolMax,
  toolTier,
  type WearTool,
  wearOf,
} from './wear';

/** Materials, and coins. */
export interface Price {
  cost: Record<string, number>;
  coins: number;
}

/** Of mending a broken tool, by its tier; one that is only worn costs its worn part. */
const TOOL_FIX = [
  { madeira: 4, coins: 8 },
  { madeira: 6, ore: 'ferro', coins: 25 },
  { madeira: 8, ore: 'ouro', coins: 60 },
] as const;
const SWORD_FIX = { madeira: 3, ore: 'ferro', coins: 20 } as const;

/** Of making a tool better, by its tier: ore, coins, seconds, and the player's level that it takes. */
const TOOL_UP = [
  { cost: { ferro: 6 }, coins: 200, sec: 120, lvl: 5 },
  { cost: { ouro: 5 }, coins: 500, sec: 240, lvl: 12 },
] as const;

/** The farm's own carpentry takes a share of the list price, the market so many times as much. */
const CARP_DISCOUNT = 0.7;
export const MERCADO_MULT = 4;
/** A tool that is worn by this share needs new ore. */
const NEEDS_ORE = 0.34;

const times = (where: ToolJob['where']) => (where === 'carp' ? 1 : MERCADO_MULT);

const worn = (t: WearTool) => 1 - toolDurOf(t) / toolMax(t);

export function toolFixCost(t: WearTool, where: ToolJob['where']): Price {
  const row = t === 'espada' ? SWORD_FIX : (TOOL_FIX[toolTier(t) - 1] ?? TOOL_FIX[0]);
  const f = worn(t);
  const m = times(where);
  const part = (n: number) => Math.max(1, Math.ceil(n * f * (CARP_DISCOUNT * m)));
  const ore = 'ore' in row && f >= NEEDS_ORE ? { [row.ore]: m } : {};
  return { cost: { madeira: part(row.madeira), ...ore }, coins: part(row.coins) };
}

export const lacksGoods = ({ cost }: Price) => Object.entries(cost).some(([k, n]) => have(k) < n);

/**
 * What it costs this player. Without his axe nobody gets wood for another: what he lacks for a broken
 * tool the market's smith adds at its worth, and a simple one is then as dear as a new one.
 */
export function toolFixPrice(t: WearTool, where: ToolJob['where']): Price {
  const list = toolFixCost(t, where);
  if (where === 'carp' || !toolBroken(t) || !lacksGoods(list)) return list;
  if (toolTier(t) === 1) return { cost: {}, coins: wearOf(t).price };
  const price: Price = { cost: {}, coins: list.coins };
  for (const [k, n] of Object.entries(list.cost)) {
    const own = Math.min(n, have(k));
    if (own) price.cost[k] = own;
    price.coins += (n - own) * (itemOf(k)?.worth ?? itemOf(k)?.sell ?? 0);
  }
  return price;
}

/** Seconds of mending it. */
export const toolFixSec = (t: WearTool) => (toolBroken(t) ? 60 : Math.round(15 + 45 * worn(t)));

/** Of the next tier; none for the sword and for a golden tool. */
export function toolUpCost(t: WearTool, where: ToolJob['where']) {
  const row = t === 'espada' ? undefined : TOOL_UP[toolTier(t) - 1];
  if (!row) return null;
  const m = times(where);
  const cost = Object.fromEntries(Object.entries(row.cost).map(([k, n]) => [k, n * m]));
  return { ...row, cost, coins: row.coins * m };
}

/** "2 madeiras e 5 moedas": what the player lacks; nothing when he can pay. */
export const toolMiss = ({ cost, coins }: Price): string => missingText(cost, coins);
