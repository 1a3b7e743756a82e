import * as v from 'valibot';
import {
  flag,
  integer,
  lenientList,
  lenientRecord,
  orDefault,
  strictList,
  text,
} from '../engine/core/outside';
import { SAVED_SECTIONS, section } from '../engine/core/section';
import { set } from '../engine/core/set';
import { type Animal, animals } from '../farm/animals/animals';
import { unreadableAnimals } from '../farm/animals/homes';
import { MOVED_FIELDS } from '../farm/building/building';
import { buildings } from '../farm/buildings';
import { SHARED, STRUCTURE, shared } from '../farm/shared';
import { chocVisual } from './hatchery/figure';
import { CHOC_CAP, chocTipo } from './hatchery/hatching';
import { ABATE_DIAS, animalNumbers, GORDO_MAX } from './kinds';
import './production';

const daysSchema = orDefault(integer(0, 1e6), 0);

/** A saved animal: [male, days until adult, days until birth, days on the farm, fatness, lost her young, `num`]. */
const traitsSchema = v.tuple([
  orDefault(flag, false),
  daysSchema,
  daysSchema,
  orDefault(integer(0, 1e6), ABATE_DIAS),
  orDefault(integer(0, GORDO_MAX), 6),
  orDefault(flag, false),
  daysSchema,
]);
type Traits = v.InferOutput<typeof traitsSchema>;

/** A saved egg: [item key, dawns left, hatched, failed]. */
const eggSchema = v.tuple([text(40), daysSchema, orDefault(flag, false), orDefault(flag, false)]);

/** The saved animals in the farm's order, the eggs by hatchery, and the houses whose animals have eaten today. */
const stockSchema = v.object({
  // entries that can't be read become null, to keep the order; such an animal is a grown female
  an: orDefault(strictList(v.fallback(v.nullable(traitsSchema), null)), []),
  choc: orDefault(lenientRecord(lenientList(eggSchema, CHOC_CAP)), {}),
  comeu: orDefault(lenientList(integer(1)), []),
  v: orDefault(integer(), 0),
});
type Stock = v.InferOutput<typeof stockSchema>;

const toBit = (is: unknown) => (is ? 1 : 0);

const write = () => ({
  an: animals.map((animal) => [
    toBit(animal.sx === 'm'),
    animal.bb ?? 0,
    animal.preg ?? 0,
    animal.dias ?? 0,
    animal.gord ?? 0,
    toBit(animal.perdeu),
    animal.num ?? 0,
  ]),
  choc: Object.fromEntries(
    buildings.flatMap(({ id, choc = [] }) =>
      choc.length ? [[id, choc.map(({ k, d, p, x }) => [k, d, toBit(p), toBit(x)])]] : [],
    ),
  ),
  comeu: buildings.filter((b) => b.criaComeu).map((b) => b.id),
  v: 2,
});

/** For animals from saved games without sexes: grown females that have been on the farm for long. */
const DEFAULT_TRAITS: Traits = [false, 0, 0, ABATE_DIAS, 6, false, 0];

/** Applies the saved traits to an animal. */
function applyTraits(animal: Animal, [male, bb, preg, dias, gord, perdeu, num]: Traits) {
  set(animal, { sx: male ? 'm' : 'f', bb, preg, dias, gord, perdeu });
  if (num) animal.num = num;
  animalNumbers.next = Math.max(animalNumbers.next, num + 1);
}

/** Applies the saved eggs and meals to the buildings. */
function applyHouses({ choc, comeu }: Stock) {
  for (const building of buildings) {
    building.criaComeu = comeu.includes(building.id);
    if (building.type !== 'chocadeira') continue;
    building.choc = (choc[building.id] ?? []).flatMap(([k, d, p, x]) => {
      const t = chocTipo(k);
      return t ? [{ k, t, d, p, x }] : [];
    });
    chocVisual(building);
  }
}

MOVED_FIELDS.push('choc', 'criaComeu');

SAVED_SECTIONS.cria = section({
  read: stockSchema,
  write,
  load: (saved = { an: [], choc: {}, comeu: [], v: 2 }) => {
    // version 1 counted too few days: its adults have been on the farm for long enough
    const isFirstVersion = saved.v < 2;
    const rows = saved.an.filter((_, i) => !unreadableAnimals.has(i));
    animals.forEach((animal, i) => {
      applyTraits(animal, rows[i] ?? DEFAULT_TRAITS);
      if (isFirstVersion && !animal.bb) animal.dias = Math.max(ABATE_DIAS, animal.dias ?? 0);
    });
    applyHouses(saved);
  },
});

// Guests receive changes to existing animals here. When animals come or go, they receive the whole farm.
SHARED.cr = shared({
  now: write,
  read: stockSchema,
  take: (received) => {
    for (const row of received.an) {
      const animal = row && animals.find(({ num }) => num === row[6]);
      if (animal) applyTraits(animal, row);
    }
    applyHouses(received);
  },
});

STRUCTURE.cria = () => animals.map(({ num }) => num);
