import * as v from 'valibot';
import { integer, lenientList, optionalField } from '../../engine/core/outside';
import { type Section, section } from '../../engine/core/section';
import { type Building, buildings } from '../buildings';
import { SHARED, shared } from '../shared';
import { type BuildingOptions, MOVED_FIELDS } from './building';

/** Schema of a field, with a `write` function if it isn't saved as it is. */
type Field<T> =
  v.GenericSchema<unknown, T> | { read: v.GenericSchema<unknown, T>; write: (value: T) => unknown };

type Fields = { [K in keyof BuildingOptions]: Field<NonNullable<Building[K]> | null> };

interface MemoryOptions<F> {
  /** Updates a building after its fields were loaded, or received from the host (`told`). `was` has the old values. */
  laid?(building: Building, was: Pick<Building, keyof F & keyof Building>, told: boolean): void;
  /** converts a save from before these fields existed to rows: `[id, …fields]` */
  older?(raw: Readonly<Record<string, unknown>>): [number, ...unknown[]][];
}

const buildingSections: [name: string, Section][] = [];

/** Returns the sections for the saved game. They are loaded as soon as the buildings stand. */
export const rememberedSections = (): readonly (readonly [string, Section])[] => buildingSections;

/** Rounds a number to one decimal place for saving; a missing value becomes 0. */
const toSavedValue = (value: unknown) =>
  typeof value === 'number' ? Math.round(10 * value) / 10 : (value ?? 0);

/** Reads 0 as a missing value, also for fields that are no numbers. */
const zeroAsMissing = v.pipe(
  v.literal(0),
  v.transform(() => undefined),
);

/**
 * Defines what buildings of one kind keep besides position, level and food. The fields are saved under this
 * name, stay when a building is moved, and are synchronised on a shared farm:
 * `remembers('bestas', isBesta, { ammo: integer(0, 99) })`. Saved games store them by position, so a new field
 * must come last.
 */
export function remembers<F extends Fields>(
  name: string,
  of: (building: Building) => unknown,
  fields: F,
  { laid, older }: MemoryOptions<F> = {},
): void {
  const keys = Object.keys(fields) as (keyof F & keyof BuildingOptions)[];
  const plans = Object.values(fields as Record<string, Field<unknown>>).map((field) =>
    'write' in field ? field : { read: field, write: toSavedValue },
  );
  MOVED_FIELDS.push(...keys);

  const write = () =>
    buildings
      .filter(of)
      .map((building) => [
        building.id,
        ...plans.map(({ write }, i) => write(building[keys[i] as never])),
      ]);
  const read = lenientList(
    v.tuple([
      integer(1),
      ...plans.map((plan) => optionalField(v.union([plan.read, zeroAsMissing]))),
    ]),
  );
  const applyRows = (list: readonly (readonly unknown[])[], told: boolean) => {
    for (const [id, ...values] of list) {
      const building = buildings.find((one) => one.id === id);
      if (!building || !of(building)) continue;
      const oldValues = Object.fromEntries(keys.map((key) => [key, building[key]]));
      keys.forEach((key, i) => {
        // a save from before this field existed leaves the building its initial value
        if (told || values[i] !== undefined) Object.assign(building, { [key]: values[i] });
      });
      laid?.(building, oldValues as never, told);
    }
  };
  const load: Section['load'] = (saved, { raw }) =>
    applyRows((saved as unknown[][] | undefined) ?? older?.(raw) ?? [], false);
  buildingSections.push([name, section({ read, write, load })]);
  SHARED[name] = shared({ now: write, read, take: (told) => applyRows(told, true) });
}
