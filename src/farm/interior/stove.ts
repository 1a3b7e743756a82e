import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { finiteNumber, integer, text } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { articleOf, falta } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { noise } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { deed, keySchema, positiveCountSchema } from '../deed';
import { XP } from '../experience';
import { cookTime, houseL, isStoveOn } from '../house';
import { itemCountText, itemName } from '../items';
import { reward } from '../money';
import { showNews } from '../news';
import { toast } from '../page';
import { STATES_BY_MESSAGE_KEY, syncedSection } from '../shared';
import { SPOT_KINDS } from '../use';
import { countCookablePortions, findRecipe, ingTake } from './recipes';

/** The stove in the house. The farm has only one. */
export const stove = {
  /** the dish that is cooking or ready */
  recipe: null as string | null,
  /** seconds of cooking so far */
  t: 0,
  /** number of portions */
  qty: 1,
  /** true if the player has been told that the dish is ready */
  told: false,
};

/** Values of `stove` while no dish is on it. */
const EMPTY_STOVE = { recipe: null, t: 0, qty: 1, told: false };

/** Opens the panel with the recipes. Implemented by the panel's module. */
export const openCook = hook((): void => {});

/** Returns the cooking time of the present dish in seconds; 0 if there is none. Better houses cook faster. */
export function stoveTotal(): number {
  const recipe = stove.recipe ? findRecipe(stove.recipe) : undefined;
  return recipe ? cookTime(recipe) * stove.qty : 0;
}

/** True if a dish has cooked long enough to be taken. */
export const stoveDone = () => stove.recipe !== null && stove.t >= stoveTotal();

export const isCooking = () => stove.recipe !== null && !stoveDone();
isStoveOn.answer(isCooking);

/** Returns the number of portions and the dish: "4 bolos de cenoura". */
const dishText = () => itemCountText(stove.qty, stove.recipe ?? '');
/** Returns the number of portions, the dish and the word "ready": "4 bolos de cenoura prontos". */
export const dishReadyText = () =>
  `${dishText()} pront${articleOf(itemName(stove.recipe ?? ''), stove.qty)}`;

/** Starts to cook `n` portions of the dish `k`, or as many as fit on the stove. */
export const startCooking = deed(
  'cook',
  { k: keySchema, n: positiveCountSchema },
  ({ k: dish, n: wantedPortions }) => {
    if (!findRecipe(dish)) return;
    const portions = Math.min(wantedPortions, houseL().cook);
    if (stove.recipe) {
      toast('O fogão está ocupado.');
      return;
    }
    if (countCookablePortions(dish) < portions) {
      toast('Faltam ingredientes: faça menos porções.');
      return;
    }
    for (const [item, amountPerPortion] of Object.entries(findRecipe(dish)?.ingredients ?? {}))
      ingTake(item, amountPerPortion * portions);
    Object.assign(stove, EMPTY_STOVE, { recipe: dish, qty: portions });
    sfx.plant();
    noise(0.4, 0.08, 3000, 0.5, 1500); // a sizzling sound
  },
);

/** Position of the stove in the house. When a dish is taken, a text appears above the stove. */
export const stovePos = { x: 0, z: 0 };

/** Takes the finished dish from the stove. */
export const takeDish = deed('stove', {}, () => {
  const { recipe, qty: portions } = stove;
  if (!recipe || !stoveDone()) return;
  give(recipe, portions);
  setFields(stove, EMPTY_STOVE);
  reward('pratos', XP.prato * portions, portions);
  const { x, z } = stovePos;
  floatText({ x, y: 2, z: z + 0.5 }, `+${itemCountText(portions, recipe)}`, 'gold');
  sfx.pickup();
});

/** Uses the stove: takes the finished dish, or opens the recipes. */
export function useStove(): void {
  if (stoveDone()) takeDish({});
  else openCook();
}
SPOT_KINDS.fogao = { use: useStove, buttonLabel: 'Fogão', isRingVisibleFromAfar: true };

/** Adds to the cooking time (`stove.t`), wherever the player is, and announces the dish when it is ready. */
export function updateCooking(dt: number): void {
  if (!isCooking()) return;
  stove.t += dt;
  if (!stoveDone() || stove.told) return;
  stove.told = true;
  showNews(`${dishReadyText()} no fogão!`);
  sfx.pickup();
}

/** Returns the hint shown at the stove, which tells what is cooking and for how long. */
export function stoveText(): string {
  if (!stove.recipe) return 'Cozinhar receitas para vender';
  if (stoveDone()) return `${dishReadyText()}: clique para pegar`;
  return `Cozinhando ${dishText()} · ${falta(`${Math.ceil(stoveTotal() - stove.t)} s`)}`;
}

export const stoveSection = section({
  read: v.object({
    recipe: v.fallback(v.nullable(text(40)), null),
    t: v.fallback(finiteNumber(0), 0),
    qty: v.fallback(integer(1, 99), 1),
  }),
  write: () => ({
    recipe: stove.recipe,
    t: Math.round(stove.t),
    qty: stove.qty,
  }),
  load: (saved) => {
    setFields(stove, EMPTY_STOVE);
    if (saved?.recipe && findRecipe(saved.recipe)) {
      Object.assign(stove, saved, { t: clamp(saved.t, 0, 1e6) });
      stove.told = stoveDone(); // the player already knows about a dish that was ready when the game was saved
    }
  },
});
/** Sends the stove's state from the host to the guests. */
STATES_BY_MESSAGE_KEY.sv = syncedSection(stoveSection);
