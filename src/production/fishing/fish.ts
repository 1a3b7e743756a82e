import { randomSource } from '../../engine/core/random';
import { addIcons } from '../../engine/icons/factory';
import type { IconRecipe } from '../../engine/icons/recipe';
import { buildFish, buildRodIcon, type FishLook } from '../../engine/models/fish';
import { have, take } from '../../farm/bag';
import { isNight } from '../../farm/clock';
import { ingHave, ingTake } from '../../farm/interior/recipes';
import { ITEMS, type ItemDef } from '../../farm/items';
import { SEASONS, seasonIdx } from '../../farm/seasons';
import { reachPose } from '../../farm/swings';
import { isRaining } from '../../farm/weather';
import { pickFish } from '../../farm/workers/fishing';
import type { Customer } from '../market/neighbours';

/** A kind of fish: its look, how often it bites, and its data as an item. */
export interface FishDef extends FishLook, ItemDef {
  name: string;
  sell: number;
  /** experience for each fish caught */
  xp: number;
  /** weight in the random choice of the fish that bites */
  w: number;
  /** current factor on that weight: time of day, season, weather */
  mood?: () => number;
  /** true if the fish doesn't live in the farm's pond */
  away?: boolean;
}

/** Every kind of fish by its key. Other modules add those of other waters. */
export const FISH: Record<string, FishDef> = {};

/** Registers a kind of fish, also as an item. */
export function addFish(k: string, fish: FishDef): void {
  FISH[k] = {
    cat: 'animais',
    use: 'Vende ou vira moqueca e peixe frito',
    load: 'peixe',
    ...fish,
  };
  ITEMS[k] = FISH[k];
}

const FISH_SHOP: Customer = ['Peixaria do Vale', 'Pro balcão de amanhã'];

addFish('lambari', {
  name: 'Lambari',
  sell: 8,
  xp: 2,
  w: 30,
  mood: () => (isNight() ? 0.7 : 1),
  color: 0xc9d3dc,
  fin: 0xf2c94a,
  asked: [3, 6],
  askers: [FISH_SHOP, ['Seu Chico', 'Pra fritar no almoço']],
});
addFish('tilapia', {
  name: 'Tilápia',
  sell: 16,
  xp: 3,
  w: 26,
  color: 0x8a9c8e,
  fin: 0x6b7c70,
  asked: [2, 4],
  askers: [FISH_SHOP, ['Restaurante do Vale', 'Pro prato do dia']],
});
addFish('traira', {
  name: 'Traíra',
  sell: 26,
  xp: 5,
  w: 11,
  mood: () => (isNight() ? 3 : 0.6),
  color: 0x6b5a3a,
  fin: 0x4a3c24,
  marks: 'spots',
  asked: [1, 2],
  askers: [['Peixaria do Vale', 'Encomenda especial']],
});
addFish('tucunare', {
  name: 'Tucunaré',
  sell: 44,
  xp: 7,
  w: 6,
  mood: () => ({ verao: 2.5, inverno: 0.4 })[SEASONS[seasonIdx()].id] ?? 1,
  color: 0xc9b23a,
  fin: 0xd2493f,
  marks: 'bands',
  asked: [1, 2],
  askers: [['Restaurante do Vale', 'Pro prato do chef']],
});
addFish('dourado', {
  name: 'Dourado',
  sell: 90,
  xp: 12,
  w: 2,
  mood: () => (isRaining() ? 2.2 : 1),
  color: 0xf0b432,
  fin: 0xe07a1a,
  asked: [1, 1],
  askers: [['Prefeitura da Vila', 'Pro concurso de pesca']],
});

/** Keys of the fish that live in the pond; the ingredient 'peixe' can be any of them. */
export const pondFishKeys = () => Object.keys(FISH).filter((k) => !FISH[k]?.away);

ITEMS.peixe = { name: 'Peixe' };
ITEMS.vara = {
  name: 'Vara de pescar',
  cat: 'ferramentas',
  use: 'Pesque no píer do lago, a oeste do mercado',
  tool: {
    model: 'vara',
    rest: -2.3,
    swing: reachPose,
    sec: 0.32,
    visitHint: 'Chegue perto do lago para pescar.',
  },
};

// --- choosing the fish that bites ---

pickFish.answer(() => {
  const kinds = pondFishKeys();
  const weights = kinds.map((k) => (FISH[k]?.w ?? 0) * (FISH[k]?.mood?.() ?? 1));
  let left = randomSource.next() * weights.reduce((sum, w) => sum + w, 0);
  const index = weights.findIndex((w) => {
    left -= w;
    return left <= 0;
  });
  return kinds[index] ?? 'lambari';
});

// --- fish as an ingredient ---

ingHave.wrap(
  (inner) => (k) =>
    k === 'peixe' ? pondFishKeys().reduce((sum, fish) => sum + have(fish), 0) : inner(k),
);

// uses up the cheapest fish first
ingTake.wrap((inner) => (k, n) => {
  if (k !== 'peixe') {
    inner(k, n);
    return;
  }
  const price = (fish: string) => FISH[fish]?.sell ?? 0;
  let left = n;
  for (const fish of pondFishKeys().toSorted((a, b) => price(a) - price(b))) {
    const quantity = Math.min(left, have(fish));
    take(fish, quantity);
    left -= quantity;
  }
});

const makeIcon = (k: string, look = FISH[k]): IconRecipe[] =>
  look ? [[k, () => buildFish(look), [0.15, 0.25, 1.3]]] : [];

addIcons(() => [
  ...Object.keys(FISH).flatMap((k) => makeIcon(k)),
  ...makeIcon('peixe', FISH.tilapia),
  ['vara', buildRodIcon, [0, 0.1, 1.3]],
]);
