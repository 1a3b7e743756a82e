import { CROP_KEYS, isCrop } from '../engine/world/crop-kinds';
import { bag, INV0 } from './bag';
import { PRODUCTS, type ProductDef } from './products';

/** The shelves of the backpack, in their order. */
const SHELVES = ['ferramentas', 'sementes', 'colheita', 'animais', 'pratos', 'materiais'] as const;
export type ItemCat = (typeof SHELVES)[number];

/** How an item is kept and used, whatever it is. */
export interface ItemDef {
  cat: ItemCat;
  /** what it is for, in one line */
  use?: string;
  /** health that eating one gives back; only such items can be eaten */
  heal?: number;
  /** the market also buys this material */
  sold?: boolean;
}

/** Every item by its key. */
export const ITEMS: Record<string, ItemDef> = {
  enxada: { cat: 'ferramentas', use: 'Ara a terra' },
  regador: { cat: 'ferramentas', use: 'Rega os canteiros' },
  machado: { cat: 'ferramentas', use: 'Corta árvores' },
  picareta: { cat: 'ferramentas', use: 'Quebra pedras' },
  espada: { cat: 'ferramentas', use: 'Defende e caça' },
  cenoura: { cat: 'colheita', use: 'Vende, cozinha ou vira ração no celeiro', heal: 8 },
  milho: { cat: 'colheita', use: 'Vende, cozinha ou vira ração no celeiro', heal: 10 },
  abobora: { cat: 'colheita', use: 'Vende, cozinha ou vira ração no celeiro', heal: 20 },
  morango: { cat: 'colheita', use: 'Vende ou vira geleia', heal: 8 },
  tomate: { cat: 'colheita', use: 'Vende ou vai no cuscuz', heal: 8 },
  girassol: { cat: 'colheita', use: 'Vende bem ou vira ração no celeiro' },
  mandioca: { cat: 'colheita', use: 'Vende, vira pão de queijo ou ração' },
  cafe: { cat: 'colheita', use: 'Grãos: vira café coado no fogão' },
  ovo: { cat: 'animais', use: 'Receitas, venda ou trabalhadores', heal: 6 },
  leite: { cat: 'animais', use: 'Receitas ou venda', heal: 8 },
  carne: { cat: 'animais', use: 'Vende ou alimenta trabalhadores' },
  couro: { cat: 'animais', use: 'Para vender', load: 'carne' },
  fuba: { cat: 'pratos', use: 'Ingrediente: cuscuz ou venda', heal: 25 },
  bolo: { cat: 'pratos', use: 'Prato para vender', heal: 45, buff: ['rapido', 120] },
  queijo: {
    cat: 'pratos',
    use: 'Prato para vender ou pão de queijo',
    heal: 40,
    buff: ['forca', 120],
  },
  torta: { cat: 'pratos', use: 'Prato para vender', heal: 70, buff: ['vida', 180] },
  pamonha: { cat: 'pratos', use: 'Prato para vender', heal: 50, buff: ['protecao', 180] },
  curau: { cat: 'pratos', use: 'Prato para vender', heal: 40, buff: ['protecao', 120] },
  cuscuz: { cat: 'pratos', use: 'Prato para vender', heal: 45, buff: ['trabalho', 120] },
  paoqueijo: { cat: 'pratos', use: 'Prato para vender', heal: 55, buff: ['forca', 180] },
  doce: { cat: 'pratos', use: 'Prato para vender', heal: 50, buff: ['vida', 150] },
  geleia: { cat: 'pratos', use: 'Prato para vender', heal: 30, buff: ['rapido', 90] },
  cafezinho: { cat: 'pratos', use: 'Bebida para vender', heal: 15, buff: ['trabalho', 150] },
  madeira: { cat: 'materiais', use: 'Para construções' },
  pedra: { cat: 'materiais', use: 'Caminhos e construções', sold: true },
  gosma: { cat: 'materiais', use: 'Vai na composteira (vale 2 pontos)', sold: true },
  racao: { cat: 'materiais', use: 'Vai no cocho' },
  adubo: { cat: 'materiais', use: 'No canteiro: cresce 50% mais rápido e rende o dobro' },
};
for (const k of CROP_KEYS) ITEMS[`sem_${k}`] = { cat: 'sementes' };

/** Brings a new item into the game: as a good, in the backpack, and `start` of it in a new game. */
export function addItem(
  k: string,
  { name, sell, color, food, start = 0, ...item }: ItemDef & ProductDef & { start?: number },
): void {
  PRODUCTS[k] = { name, sell, color, food };
  ITEMS[k] = item;
  INV0[k] = start;
  bag.inv[k] ??= start;
}

const row = (k: string) => (Object.hasOwn(ITEMS, k) ? ITEMS[k] : undefined);

export const catOf = (k: string) => row(k)?.cat;
export const useOf = (k: string) => row(k)?.use;
/** Health that one gives back; 0 for what can't be eaten. */
export const healOf = (k: string) => row(k)?.heal ?? 0;

let sorted: string[] = [];

/** Every item, shelf by shelf: the order in which the backpack takes them up. */
export function allItems(): readonly string[] {
  const keys = Object.keys(ITEMS);
  if (keys.length !== sorted.length) {
    sorted = SHELVES.flatMap((cat) => keys.filter((k) => catOf(k) === cat));
  }
  return sorted;
}

export const itemsOn = (shelf: ItemCat) => allItems().filter((k) => catOf(k) === shelf);

const FOR_SALE: ReadonlySet<unknown> = new Set(['colheita', 'animais', 'pratos']);

/** What the market buys, in the order of its cards. */
export const sellItems = () =>
  allItems().filter((k) => (FOR_SALE.has(catOf(k)) && isGoods(k)) || row(k)?.sold);

/** A crop or a product; a key from outside may name anything. */
export const isGoods = (k: string) => isCrop(k) || Object.hasOwn(PRODUCTS, k);

/** A crop or a food. */
export const isFood = (k: string) =>
  isCrop(k) || (Object.hasOwn(PRODUCTS, k) && !!PRODUCTS[k]?.food);
