import { game } from '../../engine/core/game';
import { plural } from '../../engine/core/texts';
import { bag, have } from '../../farm/bag';
import { deed, keySchema, positiveCountSchema, wholeNumberSchema } from '../../farm/deed';
import { backpackTabOf, itemName, marketItems } from '../../farm/items';
import { earn } from '../../farm/money';
import { toast } from '../../farm/page';
import { planSale, type Sale, saleValue, takeSoldItems } from '../../places/port/shops/sale';
import { isSeafood, isSellable } from '../../places/port/shops/selling';
import { sellPrice } from '../../shell/market/trade';
import { VALE_MORADORES } from './residents';

/** The village pays this many times the farm's price. */
export const VVENDA_MULT = 1.35;
/** Maximum number of items that each resident buys from a player per day. */
const VVENDA_CAP = 35;

interface ValleyShopDef {
  name: string;
  buys(item: string): boolean;
  /** Shown if the player has nothing that the shop buys. */
  hint: string;
}

const JEWELLER_GOODS = ['cobre', 'ferro', 'ouro', 'diamante', 'ametista', 'esmeralda', 'safira'];

/** The shops, by the `shopKey` of the residents who keep them. */
const VALE_LOJAS: Record<string, ValleyShopDef> = {
  peixe: { name: 'Peixaria do Juca', hint: 'Traga peixe!', buys: isSeafood },
  quitanda: {
    name: 'Quitanda da Cida',
    hint: 'Traga colheita, ovo ou leite!',
    buys: (item) => ['colheita', 'animais'].includes(backpackTabOf(item) ?? '') && !isSeafood(item),
  },
  pratos: {
    name: 'Cozinha da Tia Rosa',
    hint: 'Traga um prato pronto!',
    buys: (item) => backpackTabOf(item) === 'pratos',
  },
  joias: {
    name: 'Joalheria do Otávio',
    hint: 'Traga minérios e pedras preciosas!',
    buys: (item) => JEWELLER_GOODS.includes(item),
  },
};

/** Returns the shop that a resident keeps; undefined if they have none. */
export const shopOf = (residentIndex: number) =>
  VALE_LOJAS[VALE_MORADORES[residentIndex]?.shopKey ?? ''];

/** Price that the village pays for an item. */
export const vvPreco = (item: string) => Math.max(1, Math.round(sellPrice(item) * VVENDA_MULT));

/** Number of items that a resident still buys today. */
export function remainingDemand(residentIndex: number): number {
  const { d: day, n: counts } = bag.vila.sold;
  return day === game.day ? Math.max(0, VVENDA_CAP - (counts[residentIndex] ?? 0)) : VVENDA_CAP;
}

/** Items in the player's bag that a resident buys, the most expensive first. */
export const vvLojaItens = (residentIndex: number) =>
  marketItems()
    .filter((item) => shopOf(residentIndex)?.buys(item) && isSellable(item) && have(item) > 0)
    .sort((a, b) => vvPreco(b) - vvPreco(a));

/** Items that the player can sell to a resident now, with their amounts. */
const sellableItems = (residentIndex: number) =>
  planSale(vvLojaItens(residentIndex), remainingDemand(residentIndex));
/** Coins that the player gets for all items that a resident would buy now. */
export const saleCoins = (residentIndex: number) =>
  saleValue(sellableItems(residentIndex), vvPreco);

/**
 * Takes the sold items from the player and counts them towards the resident's daily limit: `sold.n` has the counts of
 * the day `sold.d`. Returns the number of items.
 */
function recordSale(residentIndex: number, sale: Sale): number {
  const { vila } = bag;
  if (vila.sold.d !== game.day) vila.sold = { d: game.day, n: {} };
  const count = takeSoldItems(sale);
  vila.sold.n[residentIndex] = (vila.sold.n[residentIndex] ?? 0) + count;
  return count;
}

/** Sells up to `n` of an item, limited by what the player has and what the resident still buys today. */
export const vvVende = deed(
  'valeVende',
  { i: wholeNumberSchema, k: keySchema, n: positiveCountSchema },
  ({ i: residentIndex, k: item, n: count }) => {
    const shop = shopOf(residentIndex);
    if (!shop?.buys(item) || !isSellable(item)) return;
    const remainingCount = remainingDemand(residentIndex);
    const soldCount = Math.min(count, have(item), remainingCount);
    if (soldCount < 1) {
      toast(remainingCount ? 'Você não tem isso.' : 'Hoje eu já comprei bastante. Volte amanhã!');
      return;
    }
    earn(
      vvPreco(item) * soldCount,
      'vale',
      `${soldCount}× ${itemName(item).toLowerCase()} (${shop.name})`,
    );
    recordSale(residentIndex, [[item, soldCount]]);
  },
);

/** Sells everything that the resident buys. */
export const vvVendeTudo = deed(
  'valeVendeTudo',
  { i: wholeNumberSchema },
  ({ i: residentIndex }) => {
    const sale = sellableItems(residentIndex);
    if (!sale.length) return;
    const totalCoins = saleCoins(residentIndex);
    const countText = plural(recordSale(residentIndex, sale), 'item', 'itens');
    earn(totalCoins, 'vale', `${countText} (${shopOf(residentIndex)?.name})`);
    toast(`Você vendeu ${countText} por ${plural(totalCoins, 'moeda', 'moedas')}.`);
  },
);
