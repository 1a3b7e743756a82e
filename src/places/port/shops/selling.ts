import { game } from '../../../engine/core/game';
import { set } from '../../../engine/core/set';
import { plural } from '../../../engine/core/texts';
import { bag, have } from '../../../farm/bag';
import { hourNow } from '../../../farm/clock';
import { amount, deed, index, key } from '../../../farm/deed';
import { catOf, isGoods, itemName, sellItems } from '../../../farm/items';
import { earn, reward } from '../../../farm/money';
import { toast } from '../../../farm/page';
import { FISH } from '../../../production/fishing/fish';
import { sellCatOf } from '../../../shell/market/market';
import { sellPrice } from '../../../shell/market/trade';
import { PORTO_VENDORS, type Vendor } from '../vendors';
import { fillSale, handOver, type Sale, worthOf } from './counter';

declare module '../../../farm/money' {
  interface Counters {
    portoVendas: number;
  }
}

/** Price in the port, as a multiple of the farm's. */
const PORTO_MULT = 1.5;
/** The same for materials. */
const PORTO_MAT = 1.2;
/** Items that both shops together buy in half a day. */
const PORTO_CAP = 40;

/** Sea animals, which the net and the traps catch. */
export const SEA_CATCH = ['caranguejo', 'robalo', 'garoupa'];

/** True in the second half of the trading day, from 13:00 until dawn. */
export const portoTarde = () => hourNow() >= 13;
/** Number of the current half day. */
const portoTurno = () => 2 * game.day + (portoTarde() ? 1 : 0);

/** How many items both shops still buy in this half day. */
export const portoLeft = () => {
  if (bag.porto.day !== portoTurno()) return PORTO_CAP;
  const sold = Object.values(bag.porto.sold).reduce((sum, n) => sum + n, 0);
  return Math.max(0, PORTO_CAP - sold);
};

const factor = (k: string) => (catOf(k) === 'materiais' ? PORTO_MAT : PORTO_MULT);
export const portoPreco = (k: string) => Math.max(1, Math.round(sellPrice(k) * factor(k)));
/** By how many percent the port's price exceeds the farm's. */
export const moreOf = (k: string) => Math.round(100 * (factor(k) - 1));

type Kind = Vendor['kind'];

export const PORTO_CATS = {
  mercado: [
    { key: 'colheita', label: 'Colheita', icon: 'cenoura' },
    { key: 'animais', label: 'Animais', icon: 'ovo' },
    { key: 'pratos', label: 'Pratos', icon: 'torta' },
    { key: 'materiais', label: 'Materiais', icon: 'pedra' },
  ],
  peixaria: [
    { key: 'rio', label: 'Peixes do rio', icon: 'tilapia' },
    { key: 'mar', label: 'Do mar', icon: 'caranguejo' },
  ],
} as const satisfies Record<Kind, readonly { key: string; label: string; icon: string }[]>;

/** True if the item can be sold for money. */
export const worth = (k: string) => isGoods(k) && sellPrice(k) > 0;
export const fromWater = (k: string) => Object.hasOwn(FISH, k) || SEA_CATCH.includes(k);

/** Items that a shop buys in one of its categories. */
export function portoLista(kind: Kind, cat: string): string[] {
  if (kind === 'peixaria') {
    const fish =
      cat === 'rio' ? Object.keys(FISH).filter((k) => !SEA_CATCH.includes(k)) : SEA_CATCH;
    return fish.filter(worth);
  }
  return sellItems().filter((k) => worth(k) && !fromWater(k) && sellCatOf(k) === cat);
}

const bought = ({ kind }: Vendor) => PORTO_CATS[kind].flatMap(({ key }) => portoLista(kind, key));

/** Items in the backpack that a shop buys, or any of the port's shops if none is given; most expensive first. */
export function portoItens(i?: number): string[] {
  const shops = i === undefined ? PORTO_VENDORS : PORTO_VENDORS.slice(i, i + 1);
  const held = new Set(shops.flatMap(bought).filter((k) => have(k) > 0));
  return [...held].sort((a, b) => portoPreco(b) - portoPreco(a));
}

/** Items that "sell all" includes at a shop: the market leaves materials out. */
export function portoBens(i: number): string[] {
  const market = PORTO_VENDORS[i]?.kind === 'mercado';
  return portoItens(i).filter((k) => !market || sellCatOf(k) !== 'materiais');
}

/** Items and numbers that "sell all" would sell now. */
export const portoPlano = (i: number) => fillSale(portoBens(i), portoLeft());

function sell(sale: Sale): number {
  const { porto } = bag;
  if (porto.day !== portoTurno()) set(porto, { day: portoTurno(), sold: {} });
  const { sold } = porto;
  for (const [k, n] of sale) sold[k] = (Object.hasOwn(sold, k) ? (sold[k] ?? 0) : 0) + n;
  const count = handOver(sale);
  reward('portoVendas', 0, count);
  return count;
}

function refusal(k: string, shop: Vendor): string {
  if (!bought(shop).includes(k)) {
    return shop.kind === 'peixaria' ? 'Aqui só compro peixe!' : 'Isso você leva na peixaria.';
  }
  if (portoLeft()) return have(k) ? '' : 'Você não tem isso.';
  return portoTarde()
    ? 'O porto já comprou o que podia hoje. Volte amanhã.'
    : 'O porto já comprou o que podia nesta manhã. Volte à tarde (depois das 13h).';
}

/** Sells up to n of an item in a shop, limited by what the player has and what the port still buys. */
export const portoVende = deed('portoVende', { i: index, k: key, n: amount }, ({ i, k, n }) => {
  const shop = PORTO_VENDORS[i];
  if (!shop) return;
  const no = refusal(k, shop);
  if (no) {
    toast(no);
    return;
  }
  const sold = Math.min(n, have(k), portoLeft());
  earn(portoPreco(k) * sold, 'porto', `${sold}× ${itemName(k).toLowerCase()} (${shop.shop})`);
  sell([[k, sold]]);
});

/** Sells everything that portoPlano lists for a shop. */
export const portoVendeTudo = deed('portoVendeTudo', { i: index }, ({ i }) => {
  const shop = PORTO_VENDORS[i];
  const plan = portoPlano(i);
  if (!shop || !plan.length) return;
  const total = worthOf(plan, portoPreco);
  const count = sell(plan);
  const what = plural(count, 'item', 'itens');
  earn(total, 'porto', `${what} (${shop.shop})`);
  toast(`Você vendeu ${what} por ${plural(total, 'moeda', 'moedas')}.`);
});
