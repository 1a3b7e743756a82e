// Schemas for data from outside: saved games, servers, other players, the page's address.
import * as v from 'valibot';

/** Counts the invalid values that were left out or replaced. Compare it before and after parsing something. */
export const spoilt = { n: 0 };

/** Counts an invalid value. A missing one doesn't count. */
const note = (bad: unknown) => {
  if (bad !== undefined) spoilt.n++;
};

/** An integer within bounds; fractions are cut off. */
export const whole = (min = 0, max = Number.MAX_SAFE_INTEGER) =>
  v.pipe(v.number(), v.finite(), v.transform(Math.trunc), v.minValue(min), v.maxValue(max));

export const real = (min = -1e6, max = 1e6) =>
  v.pipe(v.number(), v.finite(), v.minValue(min), v.maxValue(max));

/** A boolean. Saved games contain 1 and 0 for it. */
export const flag = v.pipe(v.unknown(), v.transform(Boolean));

export const text = (most: number) => v.pipe(v.string(), v.maxLength(most));

/** A field that is missing or invalid gets a new copy of the default value. */
export const or = <const S extends v.GenericSchema, D extends v.InferOutput<S>>(
  schema: S,
  first: D,
) =>
  v.fallback(schema, (data) => {
    note(data?.value);
    return structuredClone(first);
  });

/** A field that may be missing. An invalid value is left out. */
export const may = <S extends v.GenericSchema>(schema: S) =>
  v.fallback(v.optional(schema), (data) => {
    note(data?.value);
    return undefined;
  });

/**
 * Maximum number of entries in a list or record. Real farms stay far below it: all their land has 1,200 tiles, and
 * the world 540 trees. Lists whose entries are expensive pass a lower limit.
 */
export const MOST = 3000;
/** Maximum length of a record's key. */
const KEY_MOST = 60;

/** A list that leaves out invalid entries, and those above the limit. */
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

/** A list whose positions matter: one invalid entry, or too many entries, make the whole list invalid. */
export const list = <S extends v.GenericSchema>(entry: S, most = MOST) =>
  v.pipe(v.array(v.unknown()), v.maxLength(most), v.array(entry));

/** A record with any keys that leaves out invalid entries, and those above the limit. */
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

/** A record of counts, such as the number of each item. */
export const counts = table(whole());

/** Copies saved counts into a record, but only for keys that it already has. */
export function layOver(known: Record<string, number>, saved: Record<string, number> = {}): void {
  for (const key of Object.keys(known)) {
    if (Object.hasOwn(saved, key)) known[key] = saved[key] as number;
  }
}

/**
 * True if a value is nested at most `maxDepth` levels and nothing in it has too many entries. Deeper values can't be
 * copied or serialized.
 */
export function within(value: unknown, deep: number): boolean {
  if (value === null || typeof value !== 'object') return true;
  const all = Object.values(value);
  return deep > 0 && all.length <= MOST && all.every((inner) => within(inner, deep - 1));
}
