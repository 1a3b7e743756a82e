import { game } from '../../../engine/core/game';
import { setFields } from '../../../engine/core/set';
import { plural } from '../../../engine/core/texts';
import { bag, have } from '../../../farm/bag';
import { hourNow } from '../../../farm/clock';
import { deed, keySchema, positiveCountSchema, wholeNumberSchema } from '../../../farm/deed';
import { backpackTabOf, isGoods, itemName, marketItems } from '../../../farm/items';
import { earn, reward } from '../../../farm/money';
import { toast } from '../../../farm/page';
import { FISH } from '../../../production/fishing/fish';
import { sellCatOf } from '../../../shell/market/market';
import { sellPrice } from '../../../shell/market/trade';
import { PORTO_VENDORS, type Vendor } from '../vendors';
import { planSale, type Sale, saleValue, takeSoldItems } from './sale';

declare module '../../../farm/money' {
  interface Counters {
    portoVendas: number;
  }
}

/** Price that the port pays for most items, as a multiple of the price at the farm's market. */
const PORTO_MULT = 1.5;
/** Price that the port pays for materials, as a multiple of the price at the farm's market. */
const PORTO_MAT = 1.2;
/** Maximum number of items that both shops together buy in half a day. */
const PORTO_CAP = 40;

/** Sea animals, which the net and the traps catch. */
const SEA_ANIMALS = ['caranguejo', 'robalo', 'garoupa'];

/** True in the second half of the trading day, from 13:00 until the next morning (`hourNow` counts on to 30). */
export const portoTarde = () => hourNow() >= 13;
/** Returns the number of the current half day, counted from the farm's first day. */
const portoTurno = () => 2 * game.day + (portoTarde() ? 1 : 0);

/** Returns how many items both shops together still buy in this half day. */
export const portoLeft = () => {
  if (bag.porto.day !== portoTurno()) return PORTO_CAP;
  const sold = Object.values(bag.porto.sold).reduce((sum, count) => sum + count, 0);
  return Math.max(0, PORTO_CAP - sold);
};

const portPriceFactor = (item: string) =>
  backpackTabOf(item) === 'materiais' ? PORTO_MAT : PORTO_MULT;
export const portoPreco = (item: string) =>
  Math.max(1, Math.round(sellPrice(item) * portPriceFactor(item)));
/** Returns by how many percent the port's price exceeds the farm's. */
export const extraPricePercent = (item: string) => Math.round(100 * (portPriceFactor(item) - 1));

type ShopKind = Vendor['shopKind'];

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
} as const satisfies Record<ShopKind, readonly { key: string; label: string; icon: string }[]>;

/** True if the item can be sold for money. */
export const isSellable = (item: string) => isGoods(item) && sellPrice(item) > 0;
export const isSeafood = (item: string) => Object.hasOwn(FISH, item) || SEA_ANIMALS.includes(item);

/** Items that a shop buys in one of its categories. */
export function portoLista(shopKind: ShopKind, category: string): string[] {
  if (shopKind === 'peixaria') {
    const fish =
      category === 'rio'
        ? Object.keys(FISH).filter((item) => !SEA_ANIMALS.includes(item))
        : SEA_ANIMALS;
    return fish.filter(isSellable);
  }
  return marketItems().filter(
    (item) => isSellable(item) && !isSeafood(item) && sellCatOf(item) === category,
  );
}

const itemsBoughtBy = ({ shopKind }: Vendor) =>
  PORTO_CATS[shopKind].flatMap(({ key }) => portoLista(shopKind, key));

/** Items in the backpack that a shop buys, most expensive first. Without `shopIndex`, both shops count. */
export function portoItens(shopIndex?: number): string[] {
  const vendors =
    shopIndex === undefined ? PORTO_VENDORS : PORTO_VENDORS.slice(shopIndex, shopIndex + 1);
  const heldItems = new Set(vendors.flatMap(itemsBoughtBy).filter((item) => have(item) > 0));
  return [...heldItems].sort((a, b) => portoPreco(b) - portoPreco(a));
}

/** Items that "sell all" includes at a shop: the market leaves materials out. */
export function itemsForSellAll(shopIndex: number): string[] {
  const isMarket = PORTO_VENDORS[shopIndex]?.shopKind === 'mercado';
  return portoItens(shopIndex).filter((item) => !isMarket || sellCatOf(item) !== 'materiais');
}

/** Items and numbers that "sell all" would sell now. */
export const portoPlano = (shopIndex: number) => planSale(itemsForSellAll(shopIndex), portoLeft());

/** Takes the sold items from the player and counts them towards the port's limit. Returns their number. */
function recordSale(sale: Sale): number {
  const { porto } = bag;
  if (porto.day !== portoTurno()) setFields(porto, { day: portoTurno(), sold: {} });
  const { sold } = porto;
  for (const [item, itemCount] of sale)
    sold[item] = (Object.hasOwn(sold, item) ? (sold[item] ?? 0) : 0) + itemCount;
  const count = takeSoldItems(sale);
  reward('portoVendas', 0, count);
  return count;
}

function refusalText(item: string, shop: Vendor): string {
  if (!itemsBoughtBy(shop).includes(item)) {
    return shop.shopKind === 'peixaria' ? 'Aqui só compro peixe!' : 'Isso você leva na peixaria.';
  }
  if (portoLeft()) return have(item) ? '' : 'Você não tem isso.';
  return portoTarde()
    ? 'O porto já comprou o que podia hoje. Volte amanhã.'
    : 'O porto já comprou o que podia nesta manhã. Volte à tarde (depois das 13h).';
}

/** Sells up to `n` of the item `k` in shop number `i`: no more than the player has and the port still buys. */
export const portoVende = deed(
  'portoVende',
  { i: wholeNumberSchema, k: keySchema, n: positiveCountSchema },
  ({ i: shopIndex, k: item, n: requestedCount }) => {
    const shop = PORTO_VENDORS[shopIndex];
    if (!shop) return;
    const refusal = refusalText(item, shop);
    if (refusal) {
      toast(refusal);
      return;
    }
    const soldCount = Math.min(requestedCount, have(item), portoLeft());
    earn(
      portoPreco(item) * soldCount,
      'porto',
      `${soldCount}× ${itemName(item).toLowerCase()} (${shop.shop})`,
    );
    recordSale([[item, soldCount]]);
  },
);

/** Sells everything that `portoPlano` lists for shop number `i`. */
export const portoVendeTudo = deed(
  'portoVendeTudo',
  { i: wholeNumberSchema },
  ({ i: shopIndex }) => {
    const shop = PORTO_VENDORS[shopIndex];
    const sale = portoPlano(shopIndex);
    if (!shop || !sale.length) return;
    const totalPrice = saleValue(sale, portoPreco);
    const count = recordSale(sale);
    const itemsText = plural(count, 'item', 'itens');
    earn(totalPrice, 'porto', `${itemsText} (${shop.shop})`);
    toast(`Você vendeu ${itemsText} por ${plural(totalPrice, 'moeda', 'moedas')}.`);
  },
);
