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

/** A list without its bad rows. */
export const rows = <S extends v.GenericSchema>(row: S) =>
  v.pipe(
    v.array(v.unknown()),
    v.transform((list) =>
      list.flatMap((entry): v.InferOutput<S>[] => {
        const read = v.safeParse(row, entry);
        if (!read.success) spoilt.n++;
        return read.success ? [read.output] : [];
      }),
    ),
  );

/** How many of each thing, without the entries that are no count. */
export const counts = v.pipe(
  v.record(v.string(), v.unknown()),
  v.transform((saved) => {
    const read: Record<string, number> = {};
    for (const [key, value] of Object.entries(saved)) {
      const n = v.safeParse(whole(), value);
      if (n.success) read[key] = n.output;
      else spoilt.n++;
    }
    return read;
  }),
);

/** Lays saved counts over a record, for the keys that it has. */
export function layOver(known: Record<string, number>, saved: Record<string, number> = {}): void {
  for (const key of Object.keys(known)) {
    if (Object.hasOwn(saved, key)) known[key] = saved[key] as number;
  }
}

/** Nothing in it lies deeper than `most` records: what does can't be copied or written. */
export const within = (value: unknown, most: number): boolean =>
  value === null ||
  typeof value !== 'object' ||
  (most > 0 && Object.values(value).every((inner) => within(inner, most - 1)));
