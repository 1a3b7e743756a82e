import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { real, text, whole } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { falta, oA } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { noise } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { amount, deed, key } from '../deed';
import { XP } from '../experience';
import { cookTime, houseL, stoveOn } from '../house';
import { countOf, itemName } from '../items';
import { reward } from '../money';
import { news } from '../news';
import { toast } from '../page';
import { fromSection, SHARED } from '../shared';
import { SPOT_KINDS } from '../use';
import { ingTake, portionsOf, recipeOf } from './recipes';

/** The farm's one stove. */
export const stove = {
  /** the dish that cooks, or waits to be taken */
  recipe: null as string | null,
  /** seconds cooked so far */
  t: 0,
  qty: 1,
  /** the player knows that it is ready */
  told: false,
};

const IDLE = { recipe: null, t: 0, qty: 1, told: false };

/** Something new has begun or ended on the stove. */
export const stoveChanged = hook((): void => {});

/** Opens the choice of recipes. */
export const openCook = hook((): void => {});

/** Seconds that the present dish takes, in the house as it is now; 0 when nothing is on. */
export function stoveTotal(): number {
  const recipe = stove.recipe ? recipeOf(stove.recipe) : undefined;
  return recipe ? cookTime(recipe) * stove.qty : 0;
}

/** A dish is ready and waits. */
export const stoveDone = () => stove.recipe !== null && stove.t >= stoveTotal();

/** The fire burns: a dish is on and not ready yet. */
export const cooking = () => stove.recipe !== null && !stoveDone();
stoveOn.answer(cooking);

/** "4 bolos de cenoura", and how they are: "4 bolos de cenoura prontos" */
const dishText = () => countOf(stove.qty, stove.recipe ?? '');
export const dishReady = () => `${dishText()} pront${oA(itemName(stove.recipe ?? ''), stove.qty)}`;

/** Puts so many portions of a recipe on. */
export const startCooking = deed('cook', { k: key, n: amount }, ({ k, n }) => {
  if (!recipeOf(k)) return;
  const qty = Math.min(n, houseL().cook);
  if (stove.recipe) {
    toast('O fogão está ocupado.');
    return;
  }
  if (portionsOf(k) < qty) {
    toast('Faltam ingredientes: faça menos porções.');
    return;
  }
  for (const [item, each] of Object.entries(recipeOf(k)?.need ?? {})) ingTake(item, each * qty);
  Object.assign(stove, IDLE, { recipe: k, qty });
  sfx.plant();
  noise(0.4, 0.08, 3000, 0.5, 1500); // it sizzles
  stoveChanged();
});

/** Where the stove stands in the room; a dish that is taken is counted over it. */
export const stovePos = { x: 0, z: 0 };

/** Takes what is ready. */
export const takeDish = deed('stove', {}, () => {
  const { recipe, qty } = stove;
  if (!recipe || !stoveDone()) return;
  give(recipe, qty);
  set(stove, IDLE);
  reward('pratos', XP.prato * qty, qty);
  const { x, z } = stovePos;
  floatText({ x, y: 2, z: z + 0.5 }, `+${countOf(qty, recipe)}`, 'gold');
  sfx.pickup();
  stoveChanged();
});

/** Using the stove: takes the dish, or shows what can be cooked. */
export function useStove(): void {
  if (stoveDone()) takeDish({});
  else openCook();
}
SPOT_KINDS.fogao = { use: useStove, verb: 'Fogão', ringFar: true };

/** The dish cooks on, wherever the player is. */
export function updateCooking(dt: number): void {
  if (!cooking()) return;
  stove.t += dt;
  if (!stoveDone() || stove.told) return;
  stove.told = true;
  news(`${dishReady()} no fogão!`);
  sfx.pickup();
  stoveChanged();
}

/** What the hint over the stove says. */
export function stoveText(): string {
  if (!stove.recipe) return 'Cozinhar receitas para vender';
  if (stoveDone()) return `${dishReady()}: clique para pegar`;
  return `Cozinhando ${dishText()} · ${falta(`${Math.ceil(stoveTotal() - stove.t)} s`)}`;
}

export const stoveSection = section({
  read: v.object({
    recipe: v.fallback(v.nullable(text(40)), null),
    t: v.fallback(real(0), 0),
    qty: v.fallback(whole(1, 99), 1),
  }),
  write: () => ({ recipe: stove.recipe, t: Math.round(stove.t), qty: stove.qty }),
  load: (saved) => {
    set(stove, IDLE);
    if (saved?.recipe && recipeOf(saved.recipe)) {
      Object.assign(stove, saved, { t: clamp(saved.t, 0, 1e6) });
      stove.told = stoveDone(); // a dish that was ready before is no news
    }
    stoveChanged();
  },
});
SHARED.sv = fromSection(stoveSection);
