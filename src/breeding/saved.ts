import * as v from 'valibot';
import {
  booleanSchema,
  integer,
  listSkippingInvalid,
  orDefault,
  recordSkippingInvalid,
  strictList,
  text,
} from '../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../engine/core/section';
import { setFields } from '../engine/core/set';
import { type Animal, animals } from '../farm/animals/animals';
import { unreadableAnimalIndices } from '../farm/animals/homes';
import { FIELDS_KEPT_ON_MOVE } from '../farm/building/building';
import { buildings } from '../farm/buildings';
import {
  defineSyncedState,
  RELOAD_GUESTS_WHEN_CHANGED,
  STATES_BY_MESSAGE_KEY,
} from '../farm/shared';
import { CHOC_CAP, chocTipo } from './hatchery/hatching';
import { chocVisual } from './hatchery/model';
import { ABATE_DIAS, animalIdCounter, GORDO_MAX } from './kinds';
import './production';

const wholeNumberOrZero = orDefault(integer(0, 1e6), 0);

/** A saved animal: [male, days until grown, days until birth, days on farm, fatness, lost her young, `idNumber`]. */
const traitsSchema = v.tuple([
  orDefault(booleanSchema, false),
  wholeNumberOrZero,
  wholeNumberOrZero,
  orDefault(integer(0, 1e6), ABATE_DIAS),
  orDefault(integer(0, GORDO_MAX), 6),
  orDefault(booleanSchema, false),
  wholeNumberOrZero,
]);
type SavedTraits = v.InferOutput<typeof traitsSchema>;

/** A saved egg: [item key, dawns left, hatched, failed]. */
const eggSchema = v.tuple([
  text(40),
  wholeNumberOrZero,
  orDefault(booleanSchema, false),
  orDefault(booleanSchema, false),
]);

/**
 * The saved animals in the farm's order (`an`), the eggs by hatchery (`choc`), the ids of the houses whose animals have
 * eaten today (`comeu`), and the version of this record (`v`).
 */
const breedingSchema = v.object({
  // An entry that can't be read becomes null, so that the others keep their index. Its animal is loaded as a grown
  // female.
  an: orDefault(strictList(v.fallback(v.nullable(traitsSchema), null)), []),
  choc: orDefault(recordSkippingInvalid(listSkippingInvalid(eggSchema, CHOC_CAP)), {}),
  comeu: orDefault(listSkippingInvalid(integer(1)), []),
  v: orDefault(integer(), 0),
});
type SavedBreeding = v.InferOutput<typeof breedingSchema>;

const toBit = (value: unknown) => (value ? 1 : 0);

const serializeBreeding = () => ({
  an: animals.map((animal) => [
    toBit(animal.sex === 'm'),
    animal.daysUntilGrown ?? 0,
    animal.daysUntilBirth ?? 0,
    animal.daysOnFarm ?? 0,
    animal.fatness ?? 0,
    toBit(animal.hasLostYoung),
    animal.idNumber ?? 0,
  ]),
  choc: Object.fromEntries(
    buildings.flatMap(({ id, choc = [] }) =>
      choc.length
        ? [
            [
              id,
              choc.map(({ item, dawnsLeft, hasHatched, hasFailed }) => [
                item,
                dawnsLeft,
                toBit(hasHatched),
                toBit(hasFailed),
              ]),
            ],
          ]
        : [],
    ),
  ),
  comeu: buildings.filter((b) => b.criaComeu).map((b) => b.id),
  v: 2,
});

/** Traits of animals whose saved game has none: grown females that have been on the farm for long. */
const DEFAULT_TRAITS: SavedTraits = [false, 0, 0, ABATE_DIAS, 6, false, 0];

/** Applies the saved traits to an animal. */
function applyTraits(
  animal: Animal,
  [
    isMale,
    daysUntilGrown,
    daysUntilBirth,
    daysOnFarm,
    fatness,
    hasLostYoung,
    idNumber,
  ]: SavedTraits,
) {
  setFields(animal, {
    sex: isMale ? 'm' : 'f',
    daysUntilGrown,
    daysUntilBirth,
    daysOnFarm,
    fatness,
    hasLostYoung,
  });
  if (idNumber) animal.idNumber = idNumber;
  animalIdCounter.next = Math.max(animalIdCounter.next, idNumber + 1);
}

/** Applies the saved eggs and meals to the buildings. */
function applyEggsAndMeals({ choc, comeu }: SavedBreeding) {
  for (const building of buildings) {
    building.criaComeu = comeu.includes(building.id);
    if (building.type !== 'chocadeira') continue;
    building.choc = (choc[building.id] ?? []).flatMap(
      ([item, dawnsLeft, hasHatched, hasFailed]) => {
        const animalType = chocTipo(item);
        return animalType ? [{ item, animalType, dawnsLeft, hasHatched, hasFailed }] : [];
      },
    );
    chocVisual(building);
  }
}

FIELDS_KEPT_ON_MOVE.push('choc', 'criaComeu');

SAVED_SECTIONS.cria = section({
  read: breedingSchema,
  write: serializeBreeding,
  load: (saved = { an: [], choc: {}, comeu: [], v: 2 }) => {
    // Version 1 counted too few days on the farm. Give adults from such a save enough days, so that the player needn't
    // wait to slaughter them.
    const isFirstVersion = saved.v < 2;
    const savedTraits = saved.an.filter((_, i) => !unreadableAnimalIndices.has(i));
    animals.forEach((animal, i) => {
      applyTraits(animal, savedTraits[i] ?? DEFAULT_TRAITS);
      if (isFirstVersion && !animal.daysUntilGrown)
        animal.daysOnFarm = Math.max(ABATE_DIAS, animal.daysOnFarm ?? 0);
    });
    applyEggsAndMeals(saved);
  },
});

// What guests receive about breeding. Only existing animals are updated: after a sale or a birth, guests' devices load
// the whole farm again.
STATES_BY_MESSAGE_KEY.cr = defineSyncedState({
  getState: serializeBreeding,
  schema: breedingSchema,
  applyState: (received) => {
    for (const traits of received.an) {
      const animal = traits && animals.find(({ idNumber }) => idNumber === traits[6]);
      if (animal) applyTraits(animal, traits);
    }
    applyEggsAndMeals(received);
  },
});

RELOAD_GUESTS_WHEN_CHANGED.cria = () => animals.map(({ idNumber }) => idNumber);
