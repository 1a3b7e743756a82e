import { game } from '../../engine/core/game';
import { plural } from '../../engine/core/texts';
import { bag, have } from '../../farm/bag';
import { amount, deed, key, listIndex } from '../../farm/deed';
import { catOf, itemName, marketItems } from '../../farm/items';
import { earn } from '../../farm/money';
import { toast } from '../../farm/page';
import { planSale, type Sale, saleValue, takeSoldItems } from '../../places/port/shops/counter';
import { isSeafood, isSellable } from '../../places/port/shops/selling';
import { sellPrice } from '../../shell/market/trade';
import { VALE_MORADORES } from './residents';

/** Factor between the village's prices and the farm's. */
export const VVENDA_MULT = 1.35;
/** Number of items that each resident buys per day. */
const VVENDA_CAP = 35;

interface ValleyShopDef {
  nome: string;
  buys(k: string): boolean;
  /** Shown if the player has nothing that the shop buys. */
  hint: string;
}

const JEWELLER_GOODS = ['cobre', 'ferro', 'ouro', 'diamante', 'ametista', 'esmeralda', 'safira'];

/** The shops, by the key that residents refer to. */
const VALE_LOJAS: Record<string, ValleyShopDef> = {
  peixe: { nome: 'Peixaria do Juca', hint: 'Traga peixe!', buys: isSeafood },
  quitanda: {
    nome: 'Quitanda da Cida',
    hint: 'Traga colheita, ovo ou leite!',
    buys: (k) => ['colheita', 'animais'].includes(catOf(k) ?? '') && !isSeafood(k),
  },
  pratos: {
    nome: 'Cozinha da Tia Rosa',
    hint: 'Traga um prato pronto!',
    buys: (k) => catOf(k) === 'pratos',
  },
  joias: {
    nome: 'Joalheria do Otávio',
    hint: 'Traga pedras e minérios!',
    buys: (k) => JEWELLER_GOODS.includes(k),
  },
};

/** Returns a resident's shop. */
export const shopOf = (i: number) => VALE_LOJAS[VALE_MORADORES[i]?.loja ?? ''];

/** Price that the village pays for an item. */
export const vvPreco = (k: string) => Math.max(1, Math.round(sellPrice(k) * VVENDA_MULT));

/** Number of items that a resident still buys today. */
export function remainingDemand(i: number): number {
  const { d, n } = bag.vila.sold;
  return d === game.day ? Math.max(0, VVENDA_CAP - (n[i] ?? 0)) : VVENDA_CAP;
}

/** Items in the player's bag that a resident buys, the most expensive first. */
export const vvLojaItens = (i: number) =>
  marketItems()
    .filter((k) => shopOf(i)?.buys(k) && isSellable(k) && have(k) > 0)
    .sort((a, b) => vvPreco(b) - vvPreco(a));

/** Items that the player can sell to a resident now, with their amounts. */
export const sellableItems = (i: number) => planSale(vvLojaItens(i), remainingDemand(i));
/** Price of all those items. */
export const sellableTotal = (i: number) => saleValue(sellableItems(i), vvPreco);

function sell(i: number, sale: Sale): number {
  const { vila } = bag;
  if (vila.sold.d !== game.day) vila.sold = { d: game.day, n: {} };
  const count = takeSoldItems(sale);
  vila.sold.n[i] = (vila.sold.n[i] ?? 0) + count;
  return count;
}

/** Sells up to `n` of an item, limited by what the player has and what the resident still buys today. */
export const vvVende = deed('valeVende', { i: listIndex, k: key, n: amount }, ({ i, k, n }) => {
  const shop = shopOf(i);
  if (!shop?.buys(k) || !isSellable(k)) return;
  const left = remainingDemand(i);
  const sold = Math.min(n, have(k), left);
  if (sold < 1) {
    toast(left ? 'Você não tem isso.' : 'Hoje eu já comprei bastante. Volte amanhã!');
    return;
  }
  earn(vvPreco(k) * sold, 'vale', `${sold}× ${itemName(k).toLowerCase()} (${shop.nome})`);
  sell(i, [[k, sold]]);
});

/** Sells everything that the resident buys. */
export const vvVendeTudo = deed('valeVendeTudo', { i: listIndex }, ({ i }) => {
  const sale = sellableItems(i);
  if (!sale.length) return;
  const total = sellableTotal(i);
  const what = plural(sell(i, sale), 'item', 'itens');
  earn(total, 'vale', `${what} (${shopOf(i)?.nome})`);
  toast(`Você vendeu ${what} por ${plural(total, 'moeda', 'moedas')}.`);
});
