import { CROP_KEYS, isCrop } from '../engine/world/crop-kinds';
import { PRODUCTS } from '../farm/products';

export type ItemCat = 'ferramentas' | 'sementes' | 'colheita' | 'animais' | 'pratos' | 'materiais';

/** Every item by its category. A room that adds an item adds its key here. */
export const ITEM_CATS: Record<ItemCat, string[]> = {
  ferramentas: ['enxada', 'regador', 'machado', 'picareta', 'espada'],
  sementes: CROP_KEYS.map((k) => `sem_${k}`),
  colheita: [...CROP_KEYS],
  animais: ['ovo', 'leite', 'carne', 'couro'],
  pratos: [
    'fuba',
    'bolo',
    'queijo',
    'torta',
    'pamonha',
    'curau',
    'cuscuz',
    'paoqueijo',
    'doce',
    'geleia',
    'cafezinho',
  ],
  materiais: ['madeira', 'pedra', 'gosma', 'racao', 'adubo'],
};

/** Every item, in the order in which the backpack takes them up. */
export const ALL_ITEMS: string[] = Object.values(ITEM_CATS).flat();

const { colheita, animais, pratos } = ITEM_CATS;

/** What the market buys, in the order of its cards. Materials join only by their own room's doing. */
export const SELL_ITEMS: string[] = [...colheita, ...animais, ...pratos, 'pedra', 'gosma'];

/** What an item is for, in one line. */
export const ITEM_USE: Record<string, string> = {
  enxada: 'Ara a terra',
  regador: 'Rega os canteiros',
  machado: 'Corta árvores',
  picareta: 'Quebra pedras',
  espada: 'Defende e caça',
  madeira: 'Para construções',
  pedra: 'Caminhos e construções',
  gosma: 'Vai na composteira (vale 2 pontos)',
  racao: 'Vai no cocho',
  couro: 'Para vender',
  carne: 'Vende ou alimenta trabalhadores',
  ovo: 'Receitas, venda ou trabalhadores',
  leite: 'Receitas ou venda',
  fuba: 'Ingrediente: cuscuz ou venda',
  queijo: 'Prato para vender ou pão de queijo',
  morango: 'Vende ou vira geleia',
  tomate: 'Vende ou vai no cuscuz',
  girassol: 'Vende bem ou vira ração no celeiro',
  mandioca: 'Vende, vira pão de queijo ou ração',
  cafe: 'Grãos: vira café coado no fogão',
  cafezinho: 'Bebida para vender',
  adubo: 'No canteiro: cresce 50% mais rápido e rende o dobro',
};
for (const k of ['cenoura', 'milho', 'abobora']) {
  ITEM_USE[k] = 'Vende, cozinha ou vira ração no celeiro';
}
for (const k of ['bolo', 'torta', 'pamonha', 'curau', 'cuscuz', 'paoqueijo', 'doce', 'geleia']) {
  ITEM_USE[k] = 'Prato para vender';
}

/** Takes up what rooms have added to the categories since. */
export function refreshItemLists(): void {
  const add = (list: string[], k: string) => void (list.includes(k) || list.push(k));
  for (const k of Object.values(ITEM_CATS).flat()) add(ALL_ITEMS, k);
  for (const k of [...colheita, ...animais, ...pratos]) if (isGoods(k)) add(SELL_ITEMS, k);
}

/** A crop or a product; a key from outside may name anything. */
export const isGoods = (k: string) => isCrop(k) || Object.hasOwn(PRODUCTS, k);

/** A crop or a food. */
export const isFood = (k: string) =>
  isCrop(k) || (Object.hasOwn(PRODUCTS, k) && !!PRODUCTS[k]?.food);
