/** 0 spring, 1 summer, 2 autumn, 3 winter */
export type Season = 0 | 1 | 2 | 3;

/**
 * A crop: how it grows, and what its harvest and its seeds cost. Other modules add the fields that they need, such as
 * `coop`, to this interface with `declare module`. The values of all fields are in the crop's row below.
 */
export interface CropDef {
  name: string;
  /** seconds of watered growth until it is ripe, at growth rate 1 */
  grow: number;
  /** price at which one piece is sold, before any bonus */
  sell: number;
  /** price of one seed */
  seedPrice: number;
  color: string;
  /** seasons in which it can be planted; it also grows in the others */
  seasons: readonly Season[];
}

const cropRows = {
  cenoura: {
    name: 'Cenoura',
    grow: 80,
    sell: 15,
    seedPrice: 5,
    color: '#f08a24',
    seasons: [0, 1, 2, 3],
    description: 'Vende, cozinha ou vira ração no celeiro',
    healAmount: 8,
    experience: 3,
    feed: 2,
    orderAmountRange: [3, 6],
    kitchenPoints: 1,
    coop: 12,
  },
  milho: {
    name: 'Milho',
    grow: 140,
    sell: 32,
    seedPrice: 12,
    color: '#f2d04a',
    seasons: [0, 1],
    description: 'Vende, cozinha ou vira ração no celeiro',
    healAmount: 10,
    experience: 5,
    feed: 4,
    orderAmountRange: [2, 5],
    kitchenPoints: 2,
    coop: 10,
  },
  abobora: {
    name: 'Abóbora',
    grow: 220,
    sell: 70,
    seedPrice: 25,
    color: '#e8762b',
    seasons: [1, 2],
    description: 'Vende, cozinha ou vira ração no celeiro',
    healAmount: 20,
    experience: 8,
    feed: 8,
    orderAmountRange: [1, 3],
    kitchenPoints: 3,
    coop: 5,
  },
  morango: {
    name: 'Morango',
    grow: 100,
    sell: 26,
    seedPrice: 10,
    color: '#e5394a',
    seasons: [0],
    description: 'Vende ou vira geleia',
    healAmount: 8,
    experience: 4,
    orderAmountRange: [3, 6],
    coop: 10,
  },
  tomate: {
    name: 'Tomate',
    grow: 120,
    sell: 30,
    seedPrice: 11,
    color: '#e8432f',
    seasons: [1],
    description: 'Vende ou vai no cuscuz',
    healAmount: 8,
    experience: 4,
    orderAmountRange: [3, 5],
    coop: 10,
  },
  girassol: {
    name: 'Girassol',
    grow: 160,
    sell: 48,
    seedPrice: 16,
    color: '#f7c623',
    seasons: [1],
    description: 'Vende bem ou vira ração no celeiro',
    experience: 6,
    feed: 6,
    orderAmountRange: [2, 4],
    customers: [
      ['Floricultura da Vila', 'Pra montar os buquês'],
      ['Dona Rosa', 'Pra enfeitar a igreja'],
    ],
    coop: 8,
  },
  mandioca: {
    name: 'Mandioca',
    grow: 260,
    sell: 80,
    seedPrice: 28,
    color: '#b07a45',
    seasons: [2, 3],
    description: 'Vende, vira pão de queijo ou ração',
    experience: 9,
    feed: 10,
    orderAmountRange: [1, 3],
    coop: 8,
  },
  cafe: {
    name: 'Café',
    grow: 200,
    sell: 58,
    seedPrice: 22,
    color: '#a8321f',
    seasons: [3],
    description: 'Grãos: vira café coado no fogão',
    experience: 7,
    orderAmountRange: [2, 4],
    customers: [
      ['Cafeteria da Praça', 'Pra torrar e moer'],
      ['Seu Bento', 'Pro café da tarde'],
    ],
    coop: 8,
  },
} satisfies Record<string, CropDef>;

/**
 * All kinds of crops. Another module can add one: it extends this interface with `declare module`, by
 * `interface CropKinds { quiabo: CropDef }`.
 */
export interface CropKinds extends Record<keyof typeof cropRows, CropDef> {}

/** The key of a crop, also in saved games. Data about a crop belongs in its row, not in a table with these keys. */
export type CropKey = keyof CropKinds;

/** All crops, in the order in which the game lists them. Modules that add one insert its row when they load. */
export const CROPS = cropRows as Record<string, CropDef> as Record<string, CropDef> & CropKinds;

export const cropKeys = () => Object.keys(CROPS) as CropKey[];

export const isCrop = (value: unknown): value is CropKey =>
  typeof value === 'string' && Object.hasOwn(CROPS, value);

/** Returns the crop whose seeds an item is ("sem_milho" gives "milho"), or null. */
export function cropOfSeeds(item: string | null): CropKey | null {
  const crop = item?.startsWith('sem_') ? item.slice(4) : '';
  return isCrop(crop) ? crop : null;
}
