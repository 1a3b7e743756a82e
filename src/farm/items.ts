import type { Group } from 'three';
import { fmtN, listPt, named } from '../engine/core/texts';
import type { HandModel } from '../engine/models/tools';
import { CROPS, cropKeys, isCrop, seedOf } from '../engine/world/crop-kinds';
import { playerLevel } from '../engine/world/land';
import { chopPose, type Gesture, pourPose, reachPose, swordPose } from './swings';

/** The shelves of the backpack, in their order. */
const SHELVES = ['ferramentas', 'sementes', 'colheita', 'animais', 'pratos', 'materiais'] as const;
export type ItemCat = (typeof SHELVES)[number];

/**
 * One item, whatever it is: how it is called, sold, kept and used. A room that asks for more declares
 * the field beside its own code; its value stands in the item's row.
 */
export interface ItemDef {
  /** as the player reads it */
  name?: string;
  /** what costs and works call it, where that is shorter: "Ferro" for "Minério de ferro" */
  short?: string;
  /** base price of one; 0 when the market does not buy it, and none for what is no goods */
  sell?: number;
  /** sold with all food */
  food?: boolean;
  /** its shelf; what has none never lies in the backpack, and a crop's follows from what it is */
  cat?: ItemCat;
  /** what it is for, in one line */
  use?: string;
  /** health that eating one gives back; only such items can be eaten */
  heal?: number;
  /** the market also buys this material */
  sold?: boolean;
  /** what one is worth to who asks for it, where the market doesn't buy it */
  worth?: number;
  /** how many a new player has */
  start?: number;
  /** its player's own: it is in nobody else's hands, and what he started with is always there */
  own?: true;
  /** the farmer takes it into his hand and works with it */
  tool?: ToolDef;
}

/** How a tool is held and used. What a room further up asks of it is a field here, too. */
export interface ToolDef {
  /** what the hand shows: a model that every farmer has with him, or how its own is built, hanging from the grip along -y */
  model: HandModel | (() => Group);
  /** how the hand carries it, in radians; at -1.9 it lies on the shoulder */
  rest: number;
  /** how it is used, and how many seconds that takes */
  swing: Gesture;
  sec: number | (() => number);
  /** it is heard as it begins to fall */
  swish?: true;
  /** how far it reaches, in metres, if one must see its edge land: he takes the step that is missing */
  reach?: number;
}

declare module '../engine/world/crop-kinds' {
  /** Its row describes the harvest, too. */
  interface CropDef extends ItemDef {}
}

const rows = {
  enxada: {
    name: 'Enxada',
    cat: 'ferramentas',
    use: 'Ara a terra',
    tool: {
      model: 'enxada',
      rest: -1.9,
      swing: chopPose,
      sec: 0.36,
      swish: true,
      wear: { uses: 240, price: 60, better: 'Ara a terra mais rápido' },
    },
  },
  regador: {
    name: 'Regador',
    cat: 'ferramentas',
    use: 'Rega os canteiros',
    tool: { model: 'regador', rest: 0, swing: pourPose, sec: 0.45 },
  },
  machado: {
    name: 'Machado',
    cat: 'ferramentas',
    use: 'Corta árvores',
    tool: {
      model: 'machado',
      rest: -1.9,
      swing: chopPose,
      // from level 10 on, each level makes it quicker
      sec: () => Math.max(0.38, 0.62 - 0.025 * Math.max(0, playerLevel() - 9)),
      swish: true,
      reach: 1.5,
      wear: { uses: 200, price: 60, better: 'Derruba árvore mais rápido' },
      visitHint: 'Chegue mais perto de uma árvore.',
    },
  },
  picareta: {
    name: 'Picareta',
    cat: 'ferramentas',
    use: 'Quebra pedras',
    tool: {
      model: 'picareta',
      rest: -1.9,
      swing: chopPose,
      sec: 0.42,
      swish: true,
      reach: 1.5,
      wear: { uses: 200, price: 60, better: 'Quebra pedra e minério mais rápido' },
      visitHint: 'Chegue mais perto de uma pedra.',
    },
  },
  espada: {
    name: 'Espada',
    cat: 'ferramentas',
    use: 'Defende e caça',
    tool: {
      model: 'espada',
      rest: -1.9,
      swing: swordPose,
      sec: 0.32,
      wear: { uses: 200, price: 90, better: 'Golpes mais fortes: suba o nível no mercado' },
    },
  },
  ovo: {
    name: 'Ovo',
    sell: 12,
    food: true,
    cat: 'animais',
    use: 'Receitas, venda ou trabalhadores',
    heal: 6,
    helpers: 1,
    asked: [3, 6],
  },
  leite: {
    name: 'Leite',
    sell: 35,
    food: true,
    cat: 'animais',
    use: 'Receitas ou venda',
    heal: 8,
    asked: [2, 4],
  },
  carne: {
    name: 'Carne',
    sell: 25,
    food: true,
    cat: 'animais',
    use: 'Vende ou alimenta trabalhadores',
    helpers: 4,
    asked: [2, 4],
  },
  couro: {
    name: 'Couro',
    sell: 30,
    cat: 'animais',
    use: 'Para vender',
    load: 'carne',
    asked: [1, 3],
    askers: [['Selaria do Vale', 'Pra fazer selas e botas']],
  },
  fuba: {
    name: 'Fubá',
    sell: 80,
    food: true,
    cat: 'pratos',
    use: 'Ingrediente: cuscuz ou venda',
    heal: 25,
    asked: [1, 3],
  },
  bolo: {
    name: 'Bolo de cenoura',
    sell: 95,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 45,
    buff: ['rapido', 120],
    asked: [1, 2],
  },
  queijo: {
    name: 'Queijo',
    sell: 120,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender ou pão de queijo',
    heal: 40,
    buff: ['forca', 120],
    asked: [1, 2],
  },
  torta: {
    name: 'Torta de abóbora',
    sell: 190,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 70,
    buff: ['vida', 180],
    asked: [1, 2],
  },
  pamonha: {
    name: 'Pamonha',
    sell: 180,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 50,
    buff: ['protecao', 180],
    asked: [1, 2],
  },
  curau: {
    name: 'Curau',
    sell: 160,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 40,
    buff: ['protecao', 120],
    asked: [1, 2],
  },
  cuscuz: {
    name: 'Cuscuz',
    sell: 200,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 45,
    buff: ['trabalho', 120],
    asked: [1, 2],
  },
  paoqueijo: {
    name: 'Pão de queijo',
    sell: 290,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 55,
    buff: ['forca', 180],
    asked: [1, 2],
  },
  doce: {
    name: 'Doce de abóbora',
    sell: 230,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 50,
    buff: ['vida', 150],
    asked: [1, 2],
  },
  geleia: {
    name: 'Geleia de morango',
    sell: 110,
    food: true,
    cat: 'pratos',
    use: 'Prato para vender',
    heal: 30,
    buff: ['rapido', 90],
    asked: [1, 3],
  },
  cafezinho: {
    name: 'Café coado',
    sell: 165,
    food: true,
    cat: 'pratos',
    use: 'Bebida para vender',
    heal: 15,
    buff: ['trabalho', 150],
    asked: [1, 3],
    askers: [
      ['Cafeteria da Praça', 'Pros clientes da manhã'],
      ['Escola da Vila', 'Pra sala dos professores'],
    ],
  },
  madeira: {
    name: 'Madeira',
    cat: 'materiais',
    use: 'Para construções',
    worth: 8,
    asked: [10, 20],
    askers: [
      ['Carpintaria do Vale', 'Pra fazer móveis novos'],
      ['Seu Orlando', 'Pra consertar o telhado'],
    ],
  },
  pedra: {
    name: 'Pedra',
    sell: 4,
    cat: 'materiais',
    use: 'Caminhos e construções',
    sold: true,
    asked: [6, 12],
    askers: [
      ['Seu Orlando', 'Pra calçar o quintal'],
      ['Prefeitura da Vila', 'Pra arrumar a praça'],
    ],
  },
  // the straw that haunts leave behind; its key is as old as the first saved games
  gosma: {
    name: 'Palha',
    sell: 6,
    cat: 'materiais',
    use: 'Vai na composteira (vale 2 pontos)',
    sold: true,
    asked: [3, 6],
    askers: [['Seu Zé da Horta', 'Pra adubar a roça dele']],
  },
  racao: { name: 'Ração', cat: 'materiais', use: 'Vai no cocho' },
  adubo: {
    name: 'Adubo',
    sell: 0,
    cat: 'materiais',
    use: 'No canteiro: cresce 50% mais rápido e rende o dobro',
    tool: { model: 'semente', rest: 0, swing: reachPose, sec: 0.32 },
  },
} satisfies Record<string, ItemDef>;

/** Every item by its key, but for crops and their seeds, which have their row in `CROPS`. */
export const ITEMS: Record<string, ItemDef> & Record<keyof typeof rows, ItemDef> = rows;

/** The row of an item, if there is one; a key from outside may name anything. */
export const itemOf = (k: string): ItemDef | undefined =>
  isCrop(k) ? CROPS[k] : Object.hasOwn(ITEMS, k) ? ITEMS[k] : undefined;

/** How an item is used as a tool, if it is one. */
export const toolOf = (k: string): ToolDef | undefined => itemOf(k)?.tool;

/** The name of an item as the player reads it. */
export const itemName = (k: string): string => itemOf(k)?.name ?? k;

/** The same where it is brought or paid with. */
export const materialName = (k: string): string => itemOf(k)?.short ?? itemName(k);

/** An item for so many, inside a sentence: "madeiras", "sementes de milho"; "moeda" is a coin. */
export function namedItem(n: number, k: string): string {
  const crop = seedOf(k);
  return named(n, crop ? `Semente de ${CROPS[crop].name}` : materialName(k));
}

/** "12 madeiras", "1 semente de milho" */
export const countOf = (n: number, k: string) => `${fmtN(n)} ${namedItem(n, k)}`;

/** "12 madeiras, 1 pedra e 20 moedas" */
export const goodsText = (goods: readonly (readonly [k: string, n: number])[]) =>
  listPt(goods.map(([k, n]) => countOf(n, k)));

export const catOf = (k: string): ItemCat | undefined =>
  isCrop(k) ? 'colheita' : seedOf(k) ? 'sementes' : itemOf(k)?.cat;
export const useOf = (k: string) => itemOf(k)?.use;
/** Health that one gives back; 0 for what can't be eaten. */
export const healOf = (k: string) => itemOf(k)?.heal ?? 0;

let sorted: string[] = [];
/** how many keys there were when they were sorted */
let known = 0;

/** Every item, shelf by shelf: the order in which the backpack takes them up. */
export function allItems(): readonly string[] {
  const crops = cropKeys();
  const keys = [...crops, ...Object.keys(ITEMS), ...crops.map((k) => `sem_${k}`)];
  if (keys.length !== known) {
    known = keys.length;
    sorted = SHELVES.flatMap((cat) => keys.filter((k) => catOf(k) === cat));
  }
  return sorted;
}

export const itemsOn = (shelf: ItemCat) => allItems().filter((k) => catOf(k) === shelf);

const FOR_SALE: ReadonlySet<unknown> = new Set(['colheita', 'animais', 'pratos']);

/** What the market buys, in the order of its cards. */
export const sellItems = () =>
  allItems().filter((k) => (FOR_SALE.has(catOf(k)) && isGoods(k)) || itemOf(k)?.sold);

/** What is bought, sold and counted in the inventory. */
export const isGoods = (k: string) => itemOf(k)?.sell !== undefined;
export const allGoods = () => [...cropKeys(), ...Object.keys(ITEMS).filter(isGoods)];

/** A crop or a food. */
export const isFood = (k: string) => isCrop(k) || !!itemOf(k)?.food;
