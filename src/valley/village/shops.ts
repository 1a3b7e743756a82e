import { game } from '../../engine/core/game';
import { plural } from '../../engine/core/texts';
import { bag, have } from '../../farm/bag';
import { amount, deed, keyText, listIndex } from '../../farm/deed';
import { catOf, itemName, marketItems } from '../../farm/items';
import { earn } from '../../farm/money';
import { toast } from '../../farm/page';
import { planSale, type Sale, saleValue, takeSoldItems } from '../../places/port/shops/sale';
import { isSeafood, isSellable } from '../../places/port/shops/selling';
import { sellPrice } from '../../shell/market/trade';
import { VALE_MORADORES } from './residents';

/** Factor between the village's prices and the farm's. */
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

/** The shops, by the key that residents refer to. */
const VALE_LOJAS: Record<string, ValleyShopDef> = {
  peixe: { name: 'Peixaria do Juca', hint: 'Traga peixe!', buys: isSeafood },
  quitanda: {
    name: 'Quitanda da Cida',
    hint: 'Traga colheita, ovo ou leite!',
    buys: (k) => ['colheita', 'animais'].includes(catOf(k) ?? '') && !isSeafood(k),
  },
  pratos: {
    name: 'Cozinha da Tia Rosa',
    hint: 'Traga um prato pronto!',
    buys: (k) => catOf(k) === 'pratos',
  },
  joias: {
    name: 'Joalheria do Otávio',
    hint: 'Traga pedras e minérios!',
    buys: (k) => JEWELLER_GOODS.includes(k),
  },
};

/** Returns a resident's shop. */
export const shopOf = (i: number) => VALE_LOJAS[VALE_MORADORES[i]?.shopKey ?? ''];

/** Price that the village pays for an item. */
export const vvPreco = (k: string) => Math.max(1, Math.round(sellPrice(k) * VVENDA_MULT));

/** Number of items that a resident still buys today. */
export function remainingDemand(i: number): number {
  const { d: day, n: counts } = bag.vila.sold;
  return day === game.day ? Math.max(0, VVENDA_CAP - (counts[i] ?? 0)) : VVENDA_CAP;
}

/** Items in the player's bag that a resident buys, the most expensive first. */
export const vvLojaItens = (i: number) =>
  marketItems()
    .filter((item) => shopOf(i)?.buys(item) && isSellable(item) && have(item) > 0)
    .sort((a, b) => vvPreco(b) - vvPreco(a));

/** Items that the player can sell to a resident now, with their amounts. */
export const sellableItems = (i: number) => planSale(vvLojaItens(i), remainingDemand(i));
/** Coins that the player gets for all items that a resident would buy now. */
export const sellableTotal = (i: number) => saleValue(sellableItems(i), vvPreco);

/** Takes the sold items from the player and counts them towards the resident's daily limit. Returns their number. */
function recordSale(i: number, sale: Sale): number {
  const { vila } = bag;
  if (vila.sold.d !== game.day) vila.sold = { d: game.day, n: {} };
  const count = takeSoldItems(sale);
  vila.sold.n[i] = (vila.sold.n[i] ?? 0) + count;
  return count;
}

/** Sells up to `n` of an item, limited by what the player has and what the resident still buys today. */
export const vvVende = deed(
  'valeVende',
  { i: listIndex, k: keyText, n: amount },
  ({ i, k: item, n: count }) => {
    const shop = shopOf(i);
    if (!shop?.buys(item) || !isSellable(item)) return;
    const remaining = remainingDemand(i);
    const soldCount = Math.min(count, have(item), remaining);
    if (soldCount < 1) {
      toast(remaining ? 'Você não tem isso.' : 'Hoje eu já comprei bastante. Volte amanhã!');
      return;
    }
    earn(
      vvPreco(item) * soldCount,
      'vale',
      `${soldCount}× ${itemName(item).toLowerCase()} (${shop.name})`,
    );
    recordSale(i, [[item, soldCount]]);
  },
);

/** Sells everything that the resident buys. */
export const vvVendeTudo = deed('valeVendeTudo', { i: listIndex }, ({ i }) => {
  const sale = sellableItems(i);
  if (!sale.length) return;
  const total = sellableTotal(i);
  const countText = plural(recordSale(i, sale), 'item', 'itens');
  earn(total, 'vale', `${countText} (${shopOf(i)?.name})`);
  toast(`Você vendeu ${countText} por ${plural(total, 'moeda', 'moedas')}.`);
});
