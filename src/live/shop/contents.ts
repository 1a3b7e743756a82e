import { fmtN } from '../../engine/core/texts';
import { itemNameForCount } from '../../farm/items';
import { LOJA_PROD, type ShopProductDef } from './products';

// Lists the contents of a product, for the shop and for the celebration after a purchase.

/** One entry of the list: an icon, an amount and a name. */
export interface ProductChip {
  icon: string;
  amountText: string;
  name: string;
  /** more exact name, shown as a tooltip */
  hint?: string;
}

/** Returns the contents of a product as a list. */
export function lojaChips(product: ShopProductDef): ProductChip[] {
  const createChip = (item: string, count: number) => ({
    icon: item,
    amountText: fmtN(count),
    name: itemNameForCount(count, item),
  });
  const chips: ProductChip[] = [];
  if (product.coins) chips.push(createChip('moeda', product.coins));
  if (product.hasRod) chips.push({ icon: 'vara', amountText: '1', name: 'vara' });
  const seeds = Object.entries(product.seeds ?? {});
  if (seeds.length > 2) {
    const totalSeeds = seeds.reduce((sum, [, count]) => sum + count, 0);
    const firstSeed = `sem_${seeds[0]?.[0]}`;
    chips.push({
      icon: firstSeed,
      amountText: fmtN(totalSeeds),
      name: 'sementes',
      hint: `${seeds.length} tipos de semente`,
    });
  } else {
    for (const [crop, count] of seeds) {
      const seedChip = createChip(`sem_${crop}`, count);
      // the name can leave out the crop, because the icon shows it
      chips.push({ ...seedChip, name: 'sementes', hint: seedChip.name });
    }
  }
  if (product.wood) chips.push(createChip('madeira', product.wood));
  if (product.feed) chips.push(createChip('racao', product.feed));
  for (const [item, count] of Object.entries(product.items ?? {}))
    chips.push(createChip(item, count));
  return chips;
}

/** Returns how many percent more coins a product gives for the same money than the smallest coin pack. */
export function lojaBonus({ coins = 0, priceCents }: ShopProductDef): number {
  const smallestPack = LOJA_PROD.moedas_1;
  if (!coins || !smallestPack?.coins) return 0;
  return Math.max(
    0,
    Math.round((100 * coins * smallestPack.priceCents) / (priceCents * smallestPack.coins) - 100),
  );
}

/** Returns the number of coins in each row of the drawn pile, from the bottom up. */
export function lojaPilha(coinCount: number): readonly number[] {
  if (coinCount >= 10) return [4, 3, 2, 1];
  if (coinCount >= 7) return [3, 2, 1];
  if (coinCount >= 4) return [3, 1];
  return coinCount >= 2 ? [2] : [1];
}
