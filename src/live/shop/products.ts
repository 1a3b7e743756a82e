import { cropKeys } from '../../engine/world/crop-kinds';

// Products of the shop. The server imports this module, too, so it mustn't need a page.

/** Goods that players buy or are given as one package. */
export interface ShopProductDef {
  /** tab of the shop in which the product is shown */
  tab: 'moedas' | 'kits' | 'combos';
  name: string;
  description?: string;
  /** price in cents of a real, used until the store has sent its own */
  priceCents: number;
  coins?: number;
  /** number of coins in the drawn pile */
  pileSize?: number;
  /** text of the ribbon; a product with a ribbon is highlighted */
  ribbonText?: string;
  /** colour of the badge: the class `lj-…` in `badge.css` */
  badgeColor: string;
  /** keys of the badge's large and small icon */
  badgeIcons?: readonly [string, string];
  /** number of seeds of each crop */
  seeds?: Readonly<Record<string, number>>;
  wood?: number;
  feed?: number;
  /** contains a fishing rod */
  hasRod?: true;
  /** amounts of other items */
  items?: Readonly<Record<string, number>>;
  /** each account can get it only once */
  once?: true;
}

/** Returns the key by which a farm remembers that a purchase was delivered. */
export const purchaseDeliveryKey = (token: string) => token.slice(-24);
/** Returns the key by which a farm remembers that a gift was delivered. */
export const giftDeliveryKey = (id: number) => `pres${id}`;

/** Returns an object that maps each crop to `seedCount`, for products that contain seeds of all crops. */
const seedsOfEveryCrop = (seedCount: number) =>
  Object.fromEntries(cropKeys().map((crop) => [crop, seedCount]));

/** Products by their ids in the store, in the order of their cards. */
export const LOJA_PROD: Readonly<Record<string, ShopProductDef>> = {
  moedas_1: {
    tab: 'moedas',
    name: 'Punhado de moedas',
    priceCents: 299,
    badgeColor: 'ouro',
    coins: 1000,
    pileSize: 2,
  },
  moedas_2: {
    tab: 'moedas',
    name: 'Sacola de moedas',
    priceCents: 799,
    badgeColor: 'ouro',
    ribbonText: 'Popular',
    coins: 3000,
    pileSize: 4,
  },
  moedas_3: {
    tab: 'moedas',
    name: 'Baú de moedas',
    priceCents: 1990,
    badgeColor: 'ouro',
    coins: 8000,
    pileSize: 7,
  },
  moedas_4: {
    tab: 'moedas',
    name: 'Cofre de moedas',
    priceCents: 4490,
    badgeColor: 'ouro',
    ribbonText: 'Melhor valor',
    coins: 20000,
    pileSize: 10,
  },
  kit_plantador: {
    tab: 'kits',
    name: 'Kit do Plantador',
    priceCents: 499,
    badgeColor: 'verde',
    description: 'Sementes de todas as plantas da fazenda.',
    badgeIcons: ['sem_cenoura', 'sem_milho'],
    get seeds() {
      return seedsOfEveryCrop(15);
    },
  },
  kit_criador: {
    tab: 'kits',
    name: 'Kit do Criador',
    priceCents: 499,
    badgeColor: 'palha',
    description: 'Ração e adubo para os bichos e a horta.',
    badgeIcons: ['ovo', 'racao'],
    feed: 80,
    items: { adubo: 8 },
  },
  kit_construtor: {
    tab: 'kits',
    name: 'Kit do Construtor',
    priceCents: 699,
    badgeColor: 'marrom',
    description: 'Material para as obras grandes.',
    badgeIcons: ['martelo', 'madeira'],
    wood: 300,
    items: { pedra: 60, ferro: 12 },
  },
  kit_pescador: {
    tab: 'kits',
    name: 'Kit do Pescador',
    priceCents: 499,
    badgeColor: 'azul',
    description: 'Vara de pescar e um balde de peixe para começar.',
    badgeIcons: ['vara', 'tilapia'],
    hasRod: true,
    items: { lambari: 20, tilapia: 10, traira: 6 },
  },
  kit_mineiro: {
    tab: 'kits',
    name: 'Kit do Mineiro',
    priceCents: 699,
    badgeColor: 'pedra',
    description: 'Minério para as ferramentas e as obras pesadas.',
    badgeIcons: ['picareta', 'ouro'],
    items: { pedra: 80, cobre: 25, ferro: 15, ouro: 3 },
  },
  kit_cozinheiro: {
    tab: 'kits',
    name: 'Kit do Cozinheiro',
    priceCents: 499,
    badgeColor: 'laranja',
    description: 'Ingredientes fresquinhos para as receitas do fogão.',
    badgeIcons: ['moqueca', 'ovo'],
    items: { ovo: 24, leite: 12, cenoura: 20, milho: 20, abobora: 8 },
  },
  kit_apicultor: {
    tab: 'kits',
    name: 'Kit do Apicultor',
    priceCents: 499,
    badgeColor: 'mel',
    description: 'Tudo para as abelhas trabalharem e o mel render.',
    badgeIcons: ['mel', 'girassol'],
    wood: 60,
    items: { xarope: 20, girassol: 10, mel: 6 },
  },
  kit_guardiao: {
    tab: 'kits',
    name: 'Kit do Guardião',
    priceCents: 599,
    badgeColor: 'vermelho',
    description: 'Flechas e material para defender a fazenda à noite.',
    badgeIcons: ['espada', 'flecha'],
    items: { flecha: 60, ferro: 10, pedra: 40, gosma: 20 },
  },
  pacote_inicio: {
    tab: 'combos',
    name: 'Pacote do Início',
    priceCents: 990,
    badgeColor: 'ouro',
    ribbonText: '1 por conta',
    description: 'Para começar com o pé direito. Só uma vez por conta.',
    badgeIcons: ['lj_estrela', 'moeda'],
    coins: 1500,
    seeds: { morango: 10, tomate: 10, girassol: 10 },
    wood: 100,
    feed: 30,
    once: true,
  },
  combo_aventureiro: {
    tab: 'combos',
    name: 'Combo Aventureiro',
    priceCents: 1290,
    badgeColor: 'roxo',
    description: 'Para quem vive entre a mina e as feras da noite.',
    badgeIcons: ['picareta', 'espada'],
    coins: 3000,
    feed: 60,
    items: { flecha: 100, ferro: 20, ouro: 5, adubo: 10 },
  },
  combo_mestre_obras: {
    tab: 'combos',
    name: 'Mestre de Obras',
    priceCents: 1490,
    badgeColor: 'marrom',
    description: 'Madeira e pedra de sobra para as obras e as terras.',
    badgeIcons: ['lj_casa', 'martelo'],
    coins: 2000,
    wood: 800,
    items: { pedra: 200, ferro: 30, cobre: 30 },
  },
  combo_fazendeiro: {
    tab: 'combos',
    name: 'Fazendeiro Completo',
    priceCents: 2490,
    badgeColor: 'ouro',
    ribbonText: 'Melhor valor',
    description: 'O maior pacote: moedas, sementes, material e ração.',
    badgeIcons: ['lj_bau', 'moeda'],
    coins: 6000,
    get seeds() {
      return seedsOfEveryCrop(20);
    },
    wood: 400,
    feed: 150,
    items: { adubo: 15, ferro: 15, pedra: 80 },
  },
};
