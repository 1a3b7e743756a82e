import * as v from 'valibot';
import { may, rows, whole } from '../../engine/core/outside';
import { type Section, section } from '../../engine/core/section';
import { type Building, buildings } from '../buildings';
import { SHARED, shared } from '../shared';
import { type BuildingOptions, KEPT } from './building';

/** Schema of a field, with a `write` function if it isn't saved as it is. */
type Field<T> =
  v.GenericSchema<unknown, T> | { read: v.GenericSchema<unknown, T>; write: (value: T) => unknown };

type Fields = { [K in keyof BuildingOptions]: Field<NonNullable<Building[K]> | null> };

interface Memory<F> {
  /** Updates a building after its fields were loaded, or received from the host (`told`). `was` has the old values. */
  laid?(b: Building, was: Pick<Building, keyof F & keyof Building>, told: boolean): void;
  /** converts a save from before these fields existed to rows: `[id, …fields]` */
  older?(raw: Readonly<Record<string, unknown>>): [number, ...unknown[]][];
}

const memories: [name: string, Section][] = [];

/** Returns the sections for the saved game. They are loaded as soon as the buildings stand. */
export const remembered = (): readonly (readonly [string, Section])[] => memories;

/** Rounds a number to one decimal place for saving; a missing value becomes 0. */
const plain = (value: unknown) =>
  typeof value === 'number' ? Math.round(10 * value) / 10 : (value ?? 0);

/** Reads 0 as a missing value, also for fields that are no numbers. */
const unset = v.pipe(
  v.literal(0),
  v.transform(() => undefined),
);

/**
 * Defines what buildings of one kind keep besides position, level and food. The fields are saved under this
 * name, stay when a building is moved, and are synchronised on a shared farm:
 * `remembers('bestas', isBesta, { ammo: whole(0, 99) })`. Saved games store them by position, so a new field
 * must come last.
 */
export function remembers<F extends Fields>(
  name: string,
  of: (b: Building) => unknown,
  fields: F,
  { laid, older }: Memory<F> = {},
): void {
  const keys = Object.keys(fields) as (keyof F & keyof BuildingOptions)[];
  const plans = Object.values(fields as Record<string, Field<unknown>>).map((field) =>
    'write' in field ? field : { read: field, write: plain },
  );
  KEPT.push(...keys);

  const write = () =>
    buildings
      .filter(of)
      .map((b) => [b.id, ...plans.map(({ write }, i) => write(b[keys[i] as never]))]);
  const read = rows(v.tuple([whole(1), ...plans.map((plan) => may(v.union([plan.read, unset])))]));
  const lay = (list: readonly (readonly unknown[])[], told: boolean) => {
    for (const [id, ...values] of list) {
      const b = buildings.find((one) => one.id === id);
      if (!b || !of(b)) continue;
      const was = Object.fromEntries(keys.map((key) => [key, b[key]]));
      keys.forEach((key, i) => {
        // a save from before this field existed leaves the building its initial value
        if (told || values[i] !== undefined) Object.assign(b, { [key]: values[i] });
      });
      laid?.(b, was as never, told);
    }
  };
  const load: Section['load'] = (saved, { raw }) =>
    lay((saved as unknown[][] | undefined) ?? older?.(raw) ?? [], false);
  memories.push([name, section({ read, write, load })]);
  SHARED[name] = shared({ now: write, read, take: (told) => lay(told, true) });
}
