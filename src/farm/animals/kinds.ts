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

/** A kind of animal. `BUILDS` names the kind that lives in a building. */
export interface AnimalDef {
  name: string;
  /** key of the item that it produces */
  prod: string;
  /** health; 55 if absent */
  hp?: number;
  /** walks on four legs */
  four?: boolean;
  /** walking speed, in metres per second */
  speed: number;
  /** radius of its body, in metres */
  r: number;
  /** height at which its product floats, in metres */
  hy: number;
  /** the sound it makes */
  sfx: keyof Sfx;
  /** range of seconds between two calls */
  call: readonly [min: number, max: number];
  /** distance at which the call can be heard, in metres */
  range: number;
  /** price at the market; may change after loading */
  price: number;
  /** the name's grammatical gender is feminine */
  fem?: boolean;
  /** swims in the pond of its building */
  swim?: boolean;
  /** builds the model of a grown female, a male or a young animal */
  build: (male?: boolean, young?: boolean) => AnimalRig;
}

const rows = {
  galinha: {
    name: 'Galinha',
    prod: 'ovo',
    price: 60,
    speed: 1.3,
    r: 0.6,
    hy: 1.15,
    sfx: 'cluck',
    call: [3.5, 10],
    range: 16,
    build: buildChicken,
  },
  vaca: {
    name: 'Vaca',
    prod: 'leite',
    price: 180,
    hp: 100,
    four: true,
    speed: 0.7,
    r: 1.2,
    hy: 2.3,
    sfx: 'moo',
    call: [9, 22],
    range: 26,
    build: buildCow,
  },
  porco: {
    name: 'Porco',
    prod: 'trufa',
    price: 250,
    hp: 100,
    four: true,
    speed: 0.9,
    r: 0.9,
    hy: 1.55,
    sfx: 'oink',
    call: [6, 16],
    range: 20,
    build: buildPig,
  },
  ovelha: {
    name: 'Ovelha',
    prod: 'la',
    price: 220,
    hp: 90,
    four: true,
    speed: 0.8,
    r: 1,
    hy: 1.8,
    sfx: 'baa',
    call: [7, 18],
    range: 22,
    build: buildSheep,
  },
  codorna: {
    name: 'Codorna',
    prod: 'ovo_codorna',
    price: 40,
    speed: 1.5,
    r: 0.4,
    hy: 0.85,
    sfx: 'piu',
    call: [3, 9],
    range: 12,
    build: buildQuail,
  },
  pato: {
    name: 'Pato',
    prod: 'ovo_pato',
    price: 100,
    speed: 1,
    r: 0.55,
    hy: 1.2,
    sfx: 'quack',
    call: [4, 12],
    range: 18,
    swim: true,
    build: buildDuck,
  },
} satisfies Record<string, AnimalDef>;

/** All kinds of animals, by the key that saved games use. Other modules add more. */
export const ANIMALS: Record<string, AnimalDef> & Record<keyof typeof rows, AnimalDef> = rows;

/** Returns the definition of a kind; that of a cow if the kind is unknown. */
export const animalOf = (kind: string): AnimalDef =>
  (Object.hasOwn(ANIMALS, kind) && ANIMALS[kind]) || ANIMALS.vaca;

ITEMS.trufa = {
  name: 'Trufa',
  sell: 50,
  cat: 'animais',
  use: 'Os porcos acham: vende muito bem',
};
ITEMS.la = {
  name: 'Lã',
  sell: 40,
  cat: 'animais',
  use: 'As ovelhas dão: para vender',
};
ITEMS.ovo_codorna = {
  name: 'Ovo de codorna',
  sell: 6,
  food: true,
  cat: 'animais',
  use: 'Para vender ou comer',
  heal: 3,
};
ITEMS.ovo_pato = {
  name: 'Ovo de pato',
  sell: 22,
  food: true,
  cat: 'animais',
  use: 'Para vender ou comer',
  heal: 9,
};

/** Returns the name of an item as it is written within a sentence. */
export const prodName = (k: string) => itemName(k).toLowerCase();
