import { fmtN } from '../../engine/core/texts';
import { itemNameInText } from '../../farm/items';
import { LOJA_PROD, type ShopProductDef } from './products';

// Lists the contents of a product, for the shop and for the celebration after a purchase.

export interface Chip {
  icon: string;
  n: string;
  name: string;
  hint?: string;
}

export function lojaChips(p: ShopProductDef): Chip[] {
  const chip = (icon: string, n: number) => ({ icon, n: fmtN(n), name: itemNameInText(n, icon) });
  const list: Chip[] = [];
  if (p.moedas) list.push(chip('moeda', p.moedas));
  if (p.vara) list.push({ icon: 'vara', n: '1', name: 'vara' });
  const seeds = Object.entries(p.sementes ?? {});
  if (seeds.length > 2) {
    const all = seeds.reduce((sum, [, n]) => sum + n, 0);
    const first = `sem_${seeds[0]?.[0]}`;
    list.push({
      icon: first,
      n: fmtN(all),
      name: 'sementes',
      hint: `${seeds.length} tipos de semente`,
    });
  } else {
    for (const [k, n] of seeds) {
      const seed = chip(`sem_${k}`, n);
      list.push({ ...seed, name: 'sementes', hint: seed.name }); // the icon of the seed bag shows the crop
    }
  }
  if (p.madeira) list.push(chip('madeira', p.madeira));
  if (p.racao) list.push(chip('racao', p.racao));
  for (const [k, n] of Object.entries(p.itens ?? {})) list.push(chip(k, n));
  return list;
}

/** Returns how many more coins a product gives for its price than the smallest coin pack, in percent. */
export function lojaBonus({ moedas = 0, preco }: ShopProductDef): number {
  const first = LOJA_PROD.moedas_1;
  if (!moedas || !first?.moedas) return 0;
  return Math.max(0, Math.round((100 * moedas * first.preco) / (preco * first.moedas) - 100));
}

/** Returns the number of coins in each row of the drawn pile, from the bottom up. */
export function lojaPilha(n: number): readonly number[] {
  if (n >= 10) return [4, 3, 2, 1];
  if (n >= 7) return [3, 2, 1];
  if (n >= 4) return [3, 1];
  return n >= 2 ? [2] : [1];
}
