import { randomSource } from '../../engine/core/random';
import { addIcons } from '../../engine/icons/factory';
import type { IconRecipe } from '../../engine/icons/recipe';
import { buildFish, buildFishingRodIcon, type FishLook } from '../../engine/models/fish';
import { have, take } from '../../farm/bag';
import { isNight } from '../../farm/clock';
import { ingHave, ingTake } from '../../farm/interior/recipes';
import { ITEMS, type ItemDef } from '../../farm/items';
import { SEASONS, seasonIdx } from '../../farm/seasons';
import { reachPose } from '../../farm/tool-poses';
import { isRaining } from '../../farm/weather';
import { pickFish } from '../../farm/workers/fishing';
import type { Customer } from '../market/neighbours';

/** A kind of fish: its look, how often it bites, and its data as an item. */
export interface FishDef extends FishLook, ItemDef {
  name: string;
  sell: number;
  /** experience for each fish caught */
  experience: number;
  /** weight in the random choice of the fish that bites */
  biteWeight: number;
  /** current factor on that weight: time of day, season, weather */
  biteFactor?: () => number;
  /** true if the fish doesn't live in the farm's pond */
  livesOutsidePond?: boolean;
}

/** Every kind of fish by its key. Other modules add those of other waters. */
export const FISH: Record<string, FishDef> = {};

/** Registers a kind of fish, also as an item. */
export function addFish(item: string, fish: FishDef): void {
  FISH[item] = {
    backpackTab: 'animais',
    description: 'Vende ou vira moqueca e peixe frito',
    goodsKind: 'peixe',
    ...fish,
  };
  ITEMS[item] = FISH[item];
}

const FISH_SHOP: Customer = ['Peixaria do Vale', 'Pro balcão de amanhã'];

addFish('lambari', {
  name: 'Lambari',
  sell: 8,
  experience: 2,
  biteWeight: 30,
  biteFactor: () => (isNight() ? 0.7 : 1),
  color: 0xc9d3dc,
  finColor: 0xf2c94a,
  orderAmountRange: [3, 6],
  customers: [FISH_SHOP, ['Seu Chico', 'Pra fritar no almoço']],
});
addFish('tilapia', {
  name: 'Tilápia',
  sell: 16,
  experience: 3,
  biteWeight: 26,
  color: 0x8a9c8e,
  finColor: 0x6b7c70,
  orderAmountRange: [2, 4],
  customers: [FISH_SHOP, ['Restaurante do Vale', 'Pro prato do dia']],
});
addFish('traira', {
  name: 'Traíra',
  sell: 26,
  experience: 5,
  biteWeight: 11,
  biteFactor: () => (isNight() ? 3 : 0.6),
  color: 0x6b5a3a,
  finColor: 0x4a3c24,
  marks: 'spots',
  orderAmountRange: [1, 2],
  customers: [['Peixaria do Vale', 'Encomenda especial']],
});
addFish('tucunare', {
  name: 'Tucunaré',
  sell: 44,
  experience: 7,
  biteWeight: 6,
  biteFactor: () => ({ verao: 2.5, inverno: 0.4 })[SEASONS[seasonIdx()].id] ?? 1,
  color: 0xc9b23a,
  finColor: 0xd2493f,
  marks: 'bands',
  orderAmountRange: [1, 2],
  customers: [['Restaurante do Vale', 'Pro prato do chef']],
});
addFish('dourado', {
  name: 'Dourado',
  sell: 90,
  experience: 12,
  biteWeight: 2,
  biteFactor: () => (isRaining() ? 2.2 : 1),
  color: 0xf0b432,
  finColor: 0xe07a1a,
  orderAmountRange: [1, 1],
  customers: [['Prefeitura da Vila', 'Pro concurso de pesca']],
});

/** Keys of the fish that live in the pond; the ingredient 'peixe' can be any of them. */
export const pondFishKeys = () => Object.keys(FISH).filter((item) => !FISH[item]?.livesOutsidePond);

ITEMS.peixe = { name: 'Peixe' };
ITEMS.vara = {
  name: 'Vara de pescar',
  backpackTab: 'ferramentas',
  description: 'Pesque no píer do lago, a oeste do mercado',
  tool: {
    model: 'vara',
    carryAngle: -2.3,
    pose: reachPose,
    duration: 0.32,
    hintForVisitors: 'Chegue perto do lago para pescar.',
  },
};

// --- choosing the fish that bites ---

pickFish.answer(() => {
  const fishItems = pondFishKeys();
  const weights = fishItems.map(
    (item) => (FISH[item]?.biteWeight ?? 0) * (FISH[item]?.biteFactor?.() ?? 1),
  );
  let remainingWeight = randomSource.next() * weights.reduce((sum, weight) => sum + weight, 0);
  const index = weights.findIndex((weight) => {
    remainingWeight -= weight;
    return remainingWeight <= 0;
  });
  return fishItems[index] ?? 'lambari';
});

// --- fish as an ingredient ---

ingHave.wrap(
  (inner) => (item) =>
    item === 'peixe' ? pondFishKeys().reduce((sum, fish) => sum + have(fish), 0) : inner(item),
);

// uses up the cheapest fish first
ingTake.wrap((inner) => (item, count) => {
  if (item !== 'peixe') {
    inner(item, count);
    return;
  }
  const price = (fish: string) => FISH[fish]?.sell ?? 0;
  let remainingCount = count;
  for (const fish of pondFishKeys().toSorted((a, b) => price(a) - price(b))) {
    const quantity = Math.min(remainingCount, have(fish));
    take(fish, quantity);
    remainingCount -= quantity;
  }
});

const makeIcon = (item: string, look = FISH[item]): IconRecipe[] =>
  look ? [[item, () => buildFish(look), [0.15, 0.25, 1.3]]] : [];

addIcons(() => [
  ...Object.keys(FISH).flatMap((item) => makeIcon(item)),
  ...makeIcon('peixe', FISH.tilapia),
  ['vara', buildFishingRodIcon, [0, 0.1, 1.3]],
]);
