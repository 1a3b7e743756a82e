import '../../engine/models/huts';
import './voices';
import { buildCow } from '../../engine/models/cow';
import { buildDuck } from '../../engine/models/duck';
import { buildChicken } from '../../engine/models/hen';
import { buildPig } from '../../engine/models/pig';
import { buildQuail } from '../../engine/models/quail';
import type { AnimalRig } from '../../engine/models/rigs';
import { buildSheep } from '../../engine/models/sheep';
import type { Sfx } from '../../engine/sound/sfx';
import { ITEMS, itemName } from '../items';

/** A kind of animal. `BUILDS` says which kind lives in which type of building. */
export interface AnimalDef {
  name: string;
  /** key of the item that it produces */
  product: string;
  /** health; 55 if absent */
  hp?: number;
  /** true if the animal walks on four legs */
  hasFourLegs?: boolean;
  /** walking speed, in metres per second */
  speed: number;
  /** radius of its body, in metres */
  radius: number;
  /** height at which its product floats, in metres */
  productHeight: number;
  /** the sound it makes */
  sfx: keyof Sfx;
  /** range of seconds between two sounds of the animal */
  call: readonly [min: number, max: number];
  /** distance at which these sounds can be heard, in metres */
  audibleDistance: number;
  /** price at the market, in coins */
  price: number;
  /** true if the name's grammatical gender is feminine */
  isFeminine?: boolean;
  /** true if the animal swims in the pond of its building */
  canSwim?: boolean;
  /** builds the model of a grown female, a male or a young animal */
  build: (isMale?: boolean, isYoung?: boolean) => AnimalRig;
}

const animalKinds = {
  galinha: {
    name: 'Galinha',
    product: 'ovo',
    price: 60,
    speed: 1.3,
    radius: 0.6,
    productHeight: 1.15,
    sfx: 'cluck',
    call: [3.5, 10],
    audibleDistance: 16,
    build: buildChicken,
  },
  vaca: {
    name: 'Vaca',
    product: 'leite',
    price: 180,
    hp: 100,
    hasFourLegs: true,
    speed: 0.7,
    radius: 1.2,
    productHeight: 2.3,
    sfx: 'moo',
    call: [9, 22],
    audibleDistance: 26,
    build: buildCow,
  },
  porco: {
    name: 'Porco',
    product: 'trufa',
    price: 250,
    hp: 100,
    hasFourLegs: true,
    speed: 0.9,
    radius: 0.9,
    productHeight: 1.55,
    sfx: 'oink',
    call: [6, 16],
    audibleDistance: 20,
    build: buildPig,
  },
  ovelha: {
    name: 'Ovelha',
    product: 'la',
    price: 220,
    hp: 90,
    hasFourLegs: true,
    speed: 0.8,
    radius: 1,
    productHeight: 1.8,
    sfx: 'baa',
    call: [7, 18],
    audibleDistance: 22,
    build: buildSheep,
  },
  codorna: {
    name: 'Codorna',
    product: 'ovo_codorna',
    price: 40,
    speed: 1.5,
    radius: 0.4,
    productHeight: 0.85,
    sfx: 'piu',
    call: [3, 9],
    audibleDistance: 12,
    build: buildQuail,
  },
  pato: {
    name: 'Pato',
    product: 'ovo_pato',
    price: 100,
    speed: 1,
    radius: 0.55,
    productHeight: 1.2,
    sfx: 'quack',
    call: [4, 12],
    audibleDistance: 18,
    canSwim: true,
    build: buildDuck,
  },
} satisfies Record<string, AnimalDef>;

/** All kinds of animals, by the key that saved games use. Other modules add more. */
export const ANIMALS: Record<string, AnimalDef> & Record<keyof typeof animalKinds, AnimalDef> =
  animalKinds;

/** Returns the definition of a kind; that of a cow if the kind is unknown. */
export const animalOf = (kind: string): AnimalDef =>
  (Object.hasOwn(ANIMALS, kind) && ANIMALS[kind]) || ANIMALS.vaca;

ITEMS.trufa = {
  name: 'Trufa',
  sell: 50,
  backpackTab: 'animais',
  description: 'Os porcos acham: vende muito bem',
};
ITEMS.la = {
  name: 'Lã',
  sell: 40,
  backpackTab: 'animais',
  description: 'As ovelhas dão: para vender',
};
ITEMS.ovo_codorna = {
  name: 'Ovo de codorna',
  sell: 6,
  isFood: true,
  backpackTab: 'animais',
  description: 'Para vender ou comer',
  healAmount: 3,
};
ITEMS.ovo_pato = {
  name: 'Ovo de pato',
  sell: 22,
  isFood: true,
  backpackTab: 'animais',
  description: 'Para vender ou comer',
  healAmount: 9,
};

/** Returns the name of an item in lower case, for use within a sentence. */
export const prodName = (item: string) => itemName(item).toLowerCase();
