import { hook } from '../../engine/core/hook';
import { have, take } from '../bag';

/** A recipe for a dish. */
export interface RecipeDef {
  /** amount of each ingredient for one portion */
  ingredients: Record<string, number>;
  /** cooking time of one portion in the first house, in seconds */
  cookingTime: number;
}

/** All recipes, by the dish that they make, in the order of the stove's panel. Other modules add more. */
export const RECIPES: Record<string, RecipeDef> = {
  fuba: { ingredients: { milho: 2 }, cookingTime: 20 },
  bolo: { ingredients: { cenoura: 3, ovo: 1 }, cookingTime: 35 },
  queijo: { ingredients: { leite: 3 }, cookingTime: 40 },
  torta: { ingredients: { abobora: 1, ovo: 2, leite: 1 }, cookingTime: 50 },
  pamonha: { ingredients: { milho: 3, leite: 1 }, cookingTime: 40 },
  curau: { ingredients: { milho: 2, leite: 2 }, cookingTime: 30 },
  cuscuz: { ingredients: { fuba: 1, tomate: 2, ovo: 1 }, cookingTime: 30 },
  paoqueijo: { ingredients: { mandioca: 1, queijo: 1, ovo: 1 }, cookingTime: 45 },
  doce: { ingredients: { abobora: 2, leite: 1 }, cookingTime: 40 },
  geleia: { ingredients: { morango: 3 }, cookingTime: 25 },
  cafezinho: { ingredients: { cafe: 2 }, cookingTime: 20 },
};

/** Returns the recipe for a dish, if there is one. */
export const findRecipe = (dish: string) =>
  Object.hasOwn(RECIPES, dish) ? RECIPES[dish] : undefined;

/** Returns how much of an ingredient the player has. An ingredient may stand for several items, such as any fish. */
export const ingHave = hook((ingredient: string): number => have(ingredient));
/** Uses up an amount of an ingredient. */
export const ingTake = hook((ingredient: string, amount: number): void => take(ingredient, amount));

/** Returns how many portions the player has ingredients for. */
export function countCookablePortions(dish: string): number {
  const ingredients = Object.entries(findRecipe(dish)?.ingredients ?? {});
  if (!ingredients.length) return 0;
  return Math.min(
    ...ingredients.map(([item, amountPerPortion]) => Math.floor(ingHave(item) / amountPerPortion)),
  );
}
