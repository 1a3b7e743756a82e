import { CROPS, isCrop } from '../engine/world/crop-kinds';

/** An item that is not a crop. */
export interface ProductDef {
  name: string;
  /** base price of one; 0 when the market does not buy it */
  sell: number;
  /** of its particles and of the plate it is served on */
  color: string;
  /** can be eaten */
  food: boolean;
}

const product = (name: string, sell: number, color: string, food = true): ProductDef => ({
  name,
  sell,
  color,
  food,
});

/** Products by key. Other rooms add theirs with `addItem`. */
export const PRODUCTS: Record<string, ProductDef> = {
  ovo: product('Ovo', 12, '#f6ead2'),
  leite: product('Leite', 35, '#ffffff'),
  fuba: product('Fubá', 80, '#f2d04a'),
  bolo: product('Bolo de cenoura', 95, '#f08a24'),
  queijo: product('Queijo', 120, '#f6e7a8'),
  torta: product('Torta de abóbora', 190, '#e8762b'),
  pedra: product('Pedra', 4, '#9c988f', false),
  // the straw that haunts leave behind; its key is as old as the first saved games
  gosma: product('Palha', 6, '#d9b860', false),
  carne: product('Carne', 25, '#c0473f'),
  couro: product('Couro', 30, '#8a5a33', false),
  pamonha: product('Pamonha', 180, '#e6d36a'),
  curau: product('Curau', 160, '#f2d77a'),
  cuscuz: product('Cuscuz', 200, '#f2c94a'),
  paoqueijo: product('Pão de queijo', 290, '#f0c56a'),
  doce: product('Doce de abóbora', 230, '#e8762b'),
  geleia: product('Geleia de morango', 110, '#d9304a'),
  cafezinho: product('Café coado', 165, '#6b3d1e'),
  adubo: product('Adubo', 0, '#6b8a3a', false),
};

/** The name of a crop or a product as the player reads it. */
export const itemName = (k: string): string => (isCrop(k) ? CROPS[k].name : PRODUCTS[k]?.name) ?? k;
