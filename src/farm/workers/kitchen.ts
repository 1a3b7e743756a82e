import '../sounds';
import { integer } from '../../engine/core/schemas';
import { fieldSection } from '../../engine/core/section';
import { sfx } from '../../engine/sound/sfx';
import { have, take } from '../bag';
import { workersDawn } from '../dawn';
import { deed, keySchema, positiveCountSchema } from '../deed';
import { allItems, itemDefOf } from '../items';
import { STATES_BY_MESSAGE_KEY, syncedSection } from '../shared';
import { BEDS_PER_WATERING_CAN, workers } from './worker';

/** The workers' kitchen. */
export const kitchen = {
  /** the food in stock, in points */
  food: 0,
};

declare module '../items' {
  interface ItemDef {
    /** points that one piece adds to the workers' kitchen */
    kitchenPoints?: number;
  }
}

/** Returns the points of a food in the workers' kitchen; 0 for anything else. */
export const kitchenPointsOf = (item: string) => itemDefOf(item)?.kitchenPoints ?? 0;
/** Foods that come first on the kitchen's cards, because every farm has them from the start: carrots, corn, eggs. */
const INITIAL_FOODS = ['cenoura', 'milho', 'ovo'];
/** Returns the foods that the kitchen takes, in the order of its cards. */
export const kitchenFoods = () => [
  ...new Set([...INITIAL_FOODS, ...allItems().filter(kitchenPointsOf)]),
];

/** Points that one worker's meal takes. */
export const MEAL_POINTS = 2;

/** Returns how many meals the stock is enough for. */
export const meals = () => Math.floor(kitchen.food / MEAL_POINTS);

/** Moves food from the backpack into the kitchen: `n` pieces, or as many as there are. */
export const depositFood = deed(
  'food',
  { k: keySchema, n: positiveCountSchema },
  ({ k: item, n: count }) => {
    const pointsEach = kitchenPointsOf(item);
    const usedCount = Math.min(count, have(item));
    if (!pointsEach || usedCount < 1) return;
    take(item, usedCount);
    kitchen.food += usedCount * pointsEach;
    sfx.plant();
  },
);

workersDawn.answer(() => {
  for (const worker of workers) {
    worker.fedToday = false;
    worker.water = BEDS_PER_WATERING_CAN;
    worker.ignoredTargets.clear();
  }
  return Math.max(0, workers.length - meals());
});

export const kitchenFoodSection = fieldSection(kitchen, 'food', integer(), 0);
/** Synchronises the kitchen's stock. */
STATES_BY_MESSAGE_KEY.kf = syncedSection(kitchenFoodSection);
