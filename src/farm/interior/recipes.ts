import { hook } from '../../engine/core/hook';
import { have, take } from '../bag';

/** A recipe for a dish. */
export interface RecipeDef {
  /** amount of each ingredient for one portion */
  need: Record<string, number>;
  /** cooking time of one portion in the first house, in seconds */
  time: number;
}

/** All recipes, by the dish that they make, in the order of the stove's panel. Other modules add more. */
export const RECIPES: Record<string, RecipeDef> = {
  fuba: { need: { milho: 2 }, time: 20 },
  bolo: { need: { cenoura: 3, ovo: 1 }, time: 35 },
  queijo: { need: { leite: 3 }, time: 40 },
  torta: { need: { abobora: 1, ovo: 2, leite: 1 }, time: 50 },
  pamonha: { need: { milho: 3, leite: 1 }, time: 40 },
  curau: { need: { milho: 2, leite: 2 }, time: 30 },
  cuscuz: { need: { fuba: 1, tomate: 2, ovo: 1 }, time: 30 },
  paoqueijo: { need: { mandioca: 1, queijo: 1, ovo: 1 }, time: 45 },
  doce: { need: { abobora: 2, leite: 1 }, time: 40 },
  geleia: { need: { morango: 3 }, time: 25 },
  cafezinho: { need: { cafe: 2 }, time: 20 },
};

export const findRecipe = (k: string) => (Object.hasOwn(RECIPES, k) ? RECIPES[k] : undefined);

/** Returns how much of an ingredient the player has. An ingredient may stand for several items, such as any fish. */
export const ingHave = hook((k: string): number => have(k));
/** Uses up n of an ingredient. */
export const ingTake = hook((k: string, n: number): void => take(k, n));

/** Returns how many portions the player has ingredients for. */
export function countPortions(k: string): number {
  const need = Object.entries(findRecipe(k)?.need ?? {});
  if (!need.length) return 0;
  return Math.min(...need.map(([item, n]) => Math.floor(ingHave(item) / n)));
}
