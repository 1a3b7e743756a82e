import { chance } from '../../engine/core/random';
import { addIcons } from '../../engine/icons/factory';
import type { IconRecipe } from '../../engine/icons/recipe';
import { buildFish, buildRodIcon, type FishLook } from '../../engine/models/fish';
import { have, take } from '../../farm/bag';
import { isNight } from '../../farm/clock';
import { ingHave, ingTake } from '../../farm/interior/recipes';
import { addItem, ITEMS } from '../../farm/items';
import { PRODUCTS } from '../../farm/products';
import { SEASONS, seasonIdx } from '../../farm/seasons';
import { raining } from '../../farm/weather';
import { pickFish } from '../../farm/workers/fishing';

/** A kind of fish; its price stands with the other goods. */
export interface FishDef extends FishLook {
  name: string;
  /** experience for each one landed */
  xp: number;
  /** how often it bites beside the others */
  w: number;
}

/** Every kind by its key. Other waters add theirs. */
export const FISH: Record<string, FishDef> = {};

/** Brings a kind of fish into the game, with its price. */
export function addFish(
  k: string,
  sell: number,
  fish: FishDef,
  use = 'Vende ou vira moqueca e peixe frito',
): void {
  FISH[k] = fish;
  const color = `#${fish.color.toString(16).padStart(6, '0')}`;
  addItem(k, { name: fish.name, sell, color, food: false, cat: 'animais', use, load: 'peixe' });
}

addFish('lambari', 8, { name: 'Lambari', xp: 2, w: 30, color: 0xc9d3dc, fin: 0xf2c94a });
addFish('tilapia', 16, { name: 'Tilápia', xp: 3, w: 26, color: 0x8a9c8e, fin: 0x6b7c70 });
addFish('traira', 26, {
  name: 'Traíra',
  xp: 5,
  w: 11,
  color: 0x6b5a3a,
  fin: 0x4a3c24,
  marks: 'spots',
});
addFish('tucunare', 44, {
  name: 'Tucunaré',
  xp: 7,
  w: 6,
  color: 0xc9b23a,
  fin: 0xd2493f,
  marks: 'bands',
});
addFish('dourado', 90, { name: 'Dourado', xp: 12, w: 2, color: 0xf0b432, fin: 0xe07a1a });

/** What lives in the pond; the ingredient "peixe" is any of these. */
export const FISH_KEYS = Object.keys(FISH);

PRODUCTS.peixe = { name: 'Peixe', sell: 0, color: '#8a9c8e', food: false };
PRODUCTS.vara = { name: 'Vara de pescar', sell: 0, color: '#a06a3c', food: false };
ITEMS.vara = { cat: 'ferramentas', use: 'Pesque no píer do lago, a oeste do mercado' };

// --- which one bites ---

/** How much more or less often a kind bites now. */
const MOOD: Record<string, () => number> = {
  lambari: () => (isNight() ? 0.7 : 1),
  traira: () => (isNight() ? 3 : 0.6),
  tucunare: () => ({ verao: 2.5, inverno: 0.4 })[SEASONS[seasonIdx()].id] ?? 1,
  dourado: () => (raining() ? 2.2 : 1),
};

pickFish.answer(() => {
  const weights = FISH_KEYS.map((k) => (FISH[k]?.w ?? 0) * (MOOD[k]?.() ?? 1));
  let left = chance.next() * weights.reduce((sum, w) => sum + w, 0);
  const at = weights.findIndex((w) => {
    left -= w;
    return left <= 0;
  });
  return FISH_KEYS[at] ?? 'lambari';
});

// --- fish as an ingredient ---

ingHave.wrap(
  (inner) => (k) =>
    k === 'peixe' ? FISH_KEYS.reduce((sum, fish) => sum + have(fish), 0) : inner(k),
);

// the cheapest first
ingTake.wrap((inner) => (k, n) => {
  if (k !== 'peixe') {
    inner(k, n);
    return;
  }
  const price = (fish: string) => PRODUCTS[fish]?.sell ?? 0;
  let left = n;
  for (const fish of FISH_KEYS.toSorted((a, b) => price(a) - price(b))) {
    const some = Math.min(left, have(fish));
    take(fish, some);
    left -= some;
  }
});

const pictureOf = (k: string, look = FISH[k]): IconRecipe[] =>
  look ? [[k, () => buildFish(look), [0.15, 0.25, 1.3]]] : [];

addIcons(() => [
  ...Object.keys(FISH).flatMap((k) => pictureOf(k)),
  ...pictureOf('peixe', FISH.tilapia),
  ['vara', buildRodIcon, [0, 0.1, 1.3]],
]);
