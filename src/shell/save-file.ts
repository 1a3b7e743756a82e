import * as v from 'valibot';
import { counts, flag, may, real, rows, text, whole } from '../engine/core/outside';
import { isCrop } from '../engine/world/crop-kinds';
import { SALE } from '../engine/world/land';
import { readText, removeText, writeText } from './device';
import { savedProfile } from './profile/profile';

const place = v.object({
  x: real(-100, 100),
  z: real(-100, 100),
  rot: v.fallback(whole(0, 3), 0),
});

const grid = whole(-100, 100);

/** [x, z, yaw, 0 outdoors · 1 house · 2 inner world, point inside, area of the inner world] */
const position = v.pipe(
  v.tupleWithRest([real(), real()], v.fallback(real(), 0)),
  v.transform(([x, z, yaw = 0, where = 0, ix = 0, iz = 0, area = 0]) => ({
    x,
    z,
    yaw,
    where,
    ix,
    iz: iz || 2.7, // just inside the door
    area,
  })),
);

/** The whole farm as it is kept. What is missing or bad takes its default on loading. */
const savedGame = v.object({
  day: may(whole(1)),
  /** seconds into the day */
  t: may(real(0, 720)),
  coins: may(whole()),
  wood: may(whole()),
  inv: may(counts),
  seeds: may(counts),
  racao: may(whole()),
  water: may(whole()),
  wellLvl: may(whole(1, 2)),
  swordLvl: may(whole(1, 3)),
  hp: may(real(1, 1000)),
  /** bought animals without a house */
  waiting: may(counts),
  houseLvl: may(whole(1, 4)),
  /** beds that may be tilled */
  plots: may(whole(1, 10000)),
  owned: may(rows(v.picklist(['0,0', ...SALE]))),
  house: may(place),
  well: may(place),
  /** [i, j, watered, crop or 0, seconds grown, fertilised] */
  tiles: may(
    rows(
      v.tuple([
        grid,
        grid,
        flag,
        v.fallback(v.custom<string>(isCrop), ''),
        v.fallback(real(0), 0),
        v.fallback(flag, false),
      ]),
    ),
  ),
  /** [place in the world's list, s stump · p sapling · g gone, seconds], only those not standing */
  trees: may(rows(v.tuple([whole(), v.picklist(['s', 'p', 'g']), v.fallback(real(0), 0)]))),
  rocks: may(rows(v.tuple([whole(), v.fallback(real(0), 0)]))),
  /** the order of the backpack */
  bag: may(rows(text(40))),
  hotbar: may(v.pipe(v.array(v.fallback(v.nullable(text(40)), null)), v.maxLength(20))),
  /** the seed chosen in the old seed bag */
  seedSel: may(text(40)),
  profile: may(savedProfile),
  /** ms since the epoch */
  savedAt: may(whole()),
  /** where each player stood */
  ppos: may(v.record(v.string(), v.unknown())),
});

export type SavedGame = v.InferOutput<typeof savedGame>;

/** A place of `ppos`; null when it is bad. */
export const readPosition = (rec: unknown) => {
  const read = v.safeParse(position, rec);
  return read.success ? read.output : null;
};

export const SAVE_KEY = 'trv-save-3';
/** Keeps the text of a saved game that could not be read. */
export const SPARE_KEY = 'trv-save-3-copia';

interface Found {
  save: SavedGame | null;
  /** there is a text that is no farm: a copy of it was put aside, or there was no room for one */
  broken?: 'copied' | 'alone';
}

/** Looks for the farm kept on this device. */
export function lookForSave(): Found {
  const text = readText(SAVE_KEY);
  if (text === null) return { save: null };
  try {
    const read = v.safeParse(savedGame, JSON.parse(text));
    if (read.success) return { save: read.output };
  } catch {
    // not even a record
  }
  // kept aside before a new farm takes its place
  const copied = readText(SPARE_KEY) === text || writeText(SPARE_KEY, text);
  return { save: null, broken: copied ? 'copied' : 'alone' };
}

export const readSave = (): SavedGame | null => lookForSave().save;

export const removeSave = () => removeText(SAVE_KEY);
