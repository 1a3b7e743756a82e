import * as v from 'valibot';
import { may, rows, whole } from '../../engine/core/outside';
import { type Section, section } from '../../engine/core/section';
import { type Building, buildings } from '../buildings';
import { SHARED, shared } from '../shared';
import { type BuildingOptions, KEPT } from './building';

/** How a field is read; with how it is written, where it isn't written as it stands. */
type Field<T> =
  v.GenericSchema<unknown, T> | { read: v.GenericSchema<unknown, T>; write: (value: T) => unknown };

type Fields = { [K in keyof BuildingOptions]: Field<NonNullable<Building[K]> | null> };

interface Memory<F> {
  /** A building has just got its fields, from the saved game or `told` by the host: it shows them. */
  laid?(b: Building, was: Pick<Building, keyof F & keyof Building>, told: boolean): void;
  /** rows from before there were any, as `[number, …fields]` */
  older?(raw: Readonly<Record<string, unknown>>): [number, ...unknown[]][];
}

const memories: [name: string, Section][] = [];

/** What buildings remember, for the saved game: it is laid on them as soon as they stand. */
export const remembered = (): readonly (readonly [string, Section])[] => memories;

/** Numbers are kept to a tenth. */
const plain = (value: unknown) =>
  typeof value === 'number' ? Math.round(10 * value) / 10 : (value ?? 0);

/** What was never set is written as 0, also where no number stands. */
const unset = v.pipe(
  v.literal(0),
  v.transform(() => undefined),
);

/**
 * What buildings of a kind remember besides their place, level and food. It is saved under this name,
 * goes along when one is moved, and friends on a shared farm see it:
 * `remembers('bestas', isBesta, { ammo: whole(0, 99) })`. Saved farms know the fields by their order:
 * a new one comes last.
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
        // a farm from before there was this field leaves the building what it began with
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
