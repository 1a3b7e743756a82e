// Readers for what comes from outside: saved games, servers, other players, the page's address.
import * as v from 'valibot';

/** How much was bad and had to be left out or replaced. Who reads a whole text looks before and after. */
export const spoilt = { n: 0 };

/** Counts a bad value; what is merely missing is none. */
const note = (bad: unknown) => {
  if (bad !== undefined) spoilt.n++;
};

/** A whole number within bounds; a fraction is cut off. */
export const whole = (min = 0, max = Number.MAX_SAFE_INTEGER) =>
  v.pipe(v.number(), v.finite(), v.transform(Math.trunc), v.minValue(min), v.maxValue(max));

export const real = (min = -1e6, max = 1e6) =>
  v.pipe(v.number(), v.finite(), v.minValue(min), v.maxValue(max));

/** Yes or no; saved games write 1 and 0. */
export const flag = v.pipe(v.unknown(), v.transform(Boolean));

export const text = (most: number) => v.pipe(v.string(), v.maxLength(most));

/** A field that takes a default, each time a new one, when it is missing or bad. */
export const or = <const S extends v.GenericSchema, D extends v.InferOutput<S>>(
  schema: S,
  first: D,
) =>
  v.fallback(schema, (data) => {
    note(data?.value);
    return structuredClone(first);
  });

/** A field that is left out when it is missing or bad. */
export const may = <S extends v.GenericSchema>(schema: S) =>
  v.fallback(v.optional(schema), (data) => {
    note(data?.value);
    return undefined;
  });

/**
 * The most entries that a list or a record may have. No honest one comes near it: all the land together
 * has 1,200 squares, and the world 540 trees. What costs more than a row has a bound of its own.
 */
export const MOST = 3000;
/** Letters of a key. */
const KEY_MOST = 60;

/** A list without its bad rows, and without those that are too many. */
export const rows = <S extends v.GenericSchema>(row: S, most = MOST) =>
  v.pipe(
    v.array(v.unknown()),
    v.transform((list) => {
      if (list.length > most) spoilt.n++;
      return list.slice(0, most).flatMap((entry): v.InferOutput<S>[] => {
        const read = v.safeParse(row, entry);
        if (!read.success) spoilt.n++;
        return read.success ? [read.output] : [];
      });
    }),
  );

/** A list in which each place counts: with a bad entry, or too many, it is bad as a whole. */
export const list = <S extends v.GenericSchema>(entry: S, most = MOST) =>
  v.pipe(v.array(v.unknown()), v.maxLength(most), v.array(entry));

/** A record under keys that nobody knows beforehand, without its bad entries and those that are too many. */
export const table = <S extends v.GenericSchema>(entry: S, most = MOST) =>
  v.pipe(
    v.record(v.string(), v.unknown()),
    v.transform((saved) => {
      const read: Record<string, v.InferOutput<S>> = {};
      const all = Object.entries(saved);
      if (all.length > most) spoilt.n++;
      for (const [key, value] of all.slice(0, most)) {
        const one = key.length > KEY_MOST ? undefined : v.safeParse(entry, value);
        if (one?.success) read[key] = one.output;
        else spoilt.n++;
      }
      return read;
    }),
  );

/** How many of each thing, without the entries that are no count. */
export const counts = table(whole());

/** Lays saved counts over a record, for the keys that it has. */
export function layOver(known: Record<string, number>, saved: Record<string, number> = {}): void {
  for (const key of Object.keys(known)) {
    if (Object.hasOwn(saved, key)) known[key] = saved[key] as number;
  }
}

/** Nothing in it lies deeper than `deep` records, which can't be copied or written, or is too long. */
export function within(value: unknown, deep: number): boolean {
  if (value === null || typeof value !== 'object') return true;
  const all = Object.values(value);
  return deep > 0 && all.length <= MOST && all.every((inner) => within(inner, deep - 1));
}
