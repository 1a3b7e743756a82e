/** 0 spring, 1 summer, 2 autumn, 3 winter */
export type Season = 0 | 1 | 2 | 3;

export interface CropDef {
  name: string;
  /** seconds of watered growth until it is ripe, at growth rate 1 */
  grow: number;
  /** base price of one, and the price of one seed */
  sell: number;
  seed: number;
  color: string;
  /** when it may be planted; it goes on growing after */
  seasons: readonly Season[];
}

const crop = (
  name: string,
  grow: number,
  sell: number,
  seed: number,
  color: string,
  ...seasons: Season[]
): CropDef => ({ name, grow, sell, seed, color, seasons });

/** The eight crops, in the order in which the game lists them. Saved games use the keys. */
export const CROPS = {
  cenoura: crop('Cenoura', 80, 15, 5, '#f08a24', 0, 1, 2, 3),
  milho: crop('Milho', 140, 32, 12, '#f2d04a', 0, 1),
  abobora: crop('Abóbora', 220, 70, 25, '#e8762b', 1, 2),
  morango: crop('Morango', 100, 26, 10, '#e5394a', 0),
  tomate: crop('Tomate', 120, 30, 11, '#e8432f', 1),
  girassol: crop('Girassol', 160, 48, 16, '#f7c623', 1),
  mandioca: crop('Mandioca', 260, 80, 28, '#b07a45', 2, 3),
  cafe: crop('Café', 200, 58, 22, '#a8321f', 3),
} as const satisfies Record<string, CropDef>;

export type CropKey = keyof typeof CROPS;

export const CROP_KEYS = Object.keys(CROPS) as CropKey[];

export const isCrop = (k: unknown): k is CropKey =>
  typeof k === 'string' && Object.hasOwn(CROPS, k);
