import { cropKeys } from '../../engine/world/crop-kinds';

// Products of the shop. The server imports this module, too, so it mustn't need a page.

/** Goods that players buy or are given as one package. */
export interface ShopProductDef {
  tab: 'moedas' | 'kits' | 'combos';
  nome: string;
  desc?: string;
  /** price in cents of a real, used until the store has sent its own */
  preco: number;
  moedas?: number;
  /** size of the drawn pile of coins */
  pilha?: number;
  /** text of the ribbon; a product with a ribbon is highlighted */
  tag?: string;
  cor: string;
  /** a large and a small icon */
  ic?: readonly [string, string];
  sementes?: Readonly<Record<string, number>>;
  madeira?: number;
  racao?: number;
  vara?: true;
  itens?: Readonly<Record<string, number>>;
  /** each account can get it only once */
  once?: true;
}

/** Keys by which a farm remembers the delivery of a purchase or of a gift. */
export const purchaseKey = (token: string) => token.slice(-24);
export const giftKey = (id: number) => `pres${id}`;

const everySeed = (n: number) => Object.fromEntries(cropKeys().map((k) => [k, n]));

/** Products by their ids in the store, in the order of their cards. */
export const LOJA_PROD: Readonly<Record<string, ShopProductDef>> = {
  moedas_1: {
    tab: 'moedas',
    nome: 'Punhado de moedas',
    preco: 299,
    cor: 'ouro',
    moedas: 1000,
    pilha: 2,
  },
  moedas_2: {
    tab: 'moedas',
    nome: 'Sacola de moedas',
    preco: 799,
    cor: 'ouro',
    tag: 'Popular',
    moedas: 3000,
    pilha: 4,
  },
  moedas_3: {
    tab: 'moedas',
    nome: 'Baú de moedas',
    preco: 1990,
    cor: 'ouro',
    moedas: 8000,
    pilha: 7,
  },
  moedas_4: {
    tab: 'moedas',
    nome: 'Cofre de moedas',
    preco: 4490,
    cor: 'ouro',
    tag: 'Melhor valor',
    moedas: 20000,
    pilha: 10,
  },
  kit_plantador: {
    tab: 'kits',
    nome: 'Kit do Plantador',
    preco: 499,
    cor: 'verde',
    desc: 'Sementes de todas as plantas da fazenda.',
    ic: ['sem_cenoura', 'sem_milho'],
    get sementes() {
      return everySeed(15);
    },
  },
  kit_criador: {
    tab: 'kits',
    nome: 'Kit do Criador',
    preco: 499,
    cor: 'palha',
    desc: 'Ração e adubo para os bichos e a horta.',
    ic: ['ovo', 'racao'],
    racao: 80,
    itens: { adubo: 8 },
  },
  kit_construtor: {
    tab: 'kits',
    nome: 'Kit do Construtor',
    preco: 699,
    cor: 'marrom',
    desc: 'Material para as obras grandes.',
    ic: ['martelo', 'madeira'],
    madeira: 300,
    itens: { pedra: 60, ferro: 12 },
  },
  kit_pescador: {
    tab: 'kits',
    nome: 'Kit do Pescador',
    preco: 499,
    cor: 'azul',
    desc: 'Vara de pescar e um balde de peixe para começar.',
    ic: ['vara', 'tilapia'],
    vara: true,
    itens: { lambari: 20, tilapia: 10, traira: 6 },
  },
  kit_mineiro: {
    tab: 'kits',
    nome: 'Kit do Mineiro',
    preco: 699,
    cor: 'pedra',
    desc: 'Minério para as ferramentas e as obras pesadas.',
    ic: ['picareta', 'ouro'],
    itens: { pedra: 80, cobre: 25, ferro: 15, ouro: 3 },
  },
  kit_cozinheiro: {
    tab: 'kits',
    nome: 'Kit do Cozinheiro',
    preco: 499,
    cor: 'laranja',
    desc: 'Ingredientes fresquinhos para as receitas do fogão.',
    ic: ['moqueca', 'ovo'],
    itens: { ovo: 24, leite: 12, cenoura: 20, milho: 20, abobora: 8 },
  },
  kit_apicultor: {
    tab: 'kits',
    nome: 'Kit do Apicultor',
    preco: 499,
    cor: 'mel',
    desc: 'Tudo para as abelhas trabalharem e o mel render.',
    ic: ['mel', 'girassol'],
    madeira: 60,
    itens: { xarope: 20, girassol: 10, mel: 6 },
  },
  kit_guardiao: {
    tab: 'kits',
    nome: 'Kit do Guardião',
    preco: 599,
    cor: 'vermelho',
    desc: 'Flechas e material para defender a fazenda à noite.',
    ic: ['espada', 'flecha'],
    itens: { flecha: 60, ferro: 10, pedra: 40, gosma: 20 },
  },
  pacote_inicio: {
    tab: 'combos',
    nome: 'Pacote do Início',
    preco: 990,
    cor: 'ouro',
    tag: '1 por conta',
    desc: 'Para começar com o pé direito. Só uma vez por conta.',
    ic: ['lj_estrela', 'moeda'],
    moedas: 1500,
    sementes: { morango: 10, tomate: 10, girassol: 10 },
    madeira: 100,
    racao: 30,
    once: true,
  },
  combo_aventureiro: {
    tab: 'combos',
    nome: 'Combo Aventureiro',
    preco: 1290,
    cor: 'roxo',
    desc: 'Para quem vive entre a mina e as feras da noite.',
    ic: ['picareta', 'espada'],
    moedas: 3000,
    racao: 60,
    itens: { flecha: 100, ferro: 20, ouro: 5, adubo: 10 },
  },
  combo_mestre_obras: {
    tab: 'combos',
    nome: 'Mestre de Obras',
    preco: 1490,
    cor: 'marrom',
    desc: 'Madeira e pedra de sobra para as obras e as terras.',
    ic: ['lj_casa', 'martelo'],
    moedas: 2000,
    madeira: 800,
    itens: { pedra: 200, ferro: 30, cobre: 30 },
  },
  combo_fazendeiro: {
    tab: 'combos',
    nome: 'Fazendeiro Completo',
    preco: 2490,
    cor: 'ouro',
    tag: 'Melhor valor',
    desc: 'O maior pacote: moedas, sementes, material e ração.',
    ic: ['lj_bau', 'moeda'],
    moedas: 6000,
    get sementes() {
      return everySeed(20);
    },
    madeira: 400,
    racao: 150,
    itens: { adubo: 15, ferro: 15, pedra: 80 },
  },
};
