// Schemas for data from outside: saved games, servers, other players, the page's address.
import * as v from 'valibot';

/** Counts the invalid values that were left out or replaced. Compare it before and after parsing something. */
export const invalidValues = { count: 0 };

/** Counts an invalid value. A missing one doesn't count. */
const countInvalid = (value: unknown) => {
  if (value !== undefined) invalidValues.count++;
};

/** An integer within bounds; fractions are cut off. */
export const integer = (min = 0, max = Number.MAX_SAFE_INTEGER) =>
  v.pipe(v.number(), v.finite(), v.transform(Math.trunc), v.minValue(min), v.maxValue(max));

export const finiteNumber = (min = -1e6, max = 1e6) =>
  v.pipe(v.number(), v.finite(), v.minValue(min), v.maxValue(max));

/** A boolean. Saved games contain 1 and 0 for it. */
export const booleanSchema = v.pipe(v.unknown(), v.transform(Boolean));

export const text = (maxLength: number) => v.pipe(v.string(), v.maxLength(maxLength));

/** A field that is missing or invalid gets a new copy of the default value. */
export const orDefault = <const S extends v.GenericSchema, D extends v.InferOutput<S>>(
  schema: S,
  defaultValue: D,
) =>
  v.fallback(schema, (data) => {
    countInvalid(data?.value);
    return structuredClone(defaultValue);
  });

/** A field that may be missing. An invalid value is left out. */
export const optionalField = <S extends v.GenericSchema>(schema: S) =>
  v.fallback(v.optional(schema), (data) => {
    countInvalid(data?.value);
    return undefined;
  });

/**
 * Maximum number of entries in a list or record. Real farms stay far below it: all their land has 1,200 tiles, and
 * the world 540 trees. Lists whose entries are expensive pass a lower limit.
 */
const MAX_ENTRIES = 3000;
/** Maximum length of a record's key. */
const MAX_KEY_LENGTH = 60;

/** Schema for a list. Invalid entries, and those beyond `maxEntries`, are left out. */
export const listSkippingInvalid = <S extends v.GenericSchema>(
  schema: S,
  maxEntries = MAX_ENTRIES,
) =>
  v.pipe(
    v.array(v.unknown()),
    v.transform((list) => {
      if (list.length > maxEntries) invalidValues.count++;
      return list.slice(0, maxEntries).flatMap((entry): v.InferOutput<S>[] => {
        const parsed = v.safeParse(schema, entry);
        if (!parsed.success) invalidValues.count++;
        return parsed.success ? [parsed.output] : [];
      });
    }),
  );

/** A list whose positions matter: one invalid entry, or too many entries, make the whole list invalid. */
export const strictList = <S extends v.GenericSchema>(schema: S, maxEntries = MAX_ENTRIES) =>
  v.pipe(v.array(v.unknown()), v.maxLength(maxEntries), v.array(schema));

/** A record with any keys. Its invalid entries are left out, and those beyond `maxEntries`. */
export const recordSkippingInvalid = <S extends v.GenericSchema>(
  schema: S,
  maxEntries = MAX_ENTRIES,
) =>
  v.pipe(
    v.record(v.string(), v.unknown()),
    v.transform((saved) => {
      const parsed: Record<string, v.InferOutput<S>> = {};
      const entries = Object.entries(saved);
      if (entries.length > maxEntries) invalidValues.count++;
      for (const [key, value] of entries.slice(0, maxEntries)) {
        const result = key.length > MAX_KEY_LENGTH ? undefined : v.safeParse(schema, value);
        if (result?.success) parsed[key] = result.output;
        else invalidValues.count++;
      }
      return parsed;
    }),
  );

/** A record of counts, such as the number of each item. */
export const counts = recordSkippingInvalid(integer());

/** Copies saved counts into `knownCounts`. Skips keys that it doesn't have, such as items that no longer exist. */
export function copyKnownCounts(
  knownCounts: Record<string, number>,
  savedCounts: Record<string, number> = {},
): void {
  for (const key of Object.keys(knownCounts)) {
    if (Object.hasOwn(savedCounts, key)) knownCounts[key] = savedCounts[key] as number;
  }
}

/**
 * True if a value has at most `maxDepth` levels of lists and objects, each with at most `MAX_ENTRIES` entries. Copying
 * or serializing a value with far too many levels would throw an error.
 */
export function isWithinSizeLimits(value: unknown, maxDepth: number): boolean {
  if (value === null || typeof value !== 'object') return true;
  const innerValues = Object.values(value);
  return (
    maxDepth > 0 &&
    innerValues.length <= MAX_ENTRIES &&
    innerValues.every((inner) => isWithinSizeLimits(inner, maxDepth - 1))
  );
}
