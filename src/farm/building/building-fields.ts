import * as v from 'valibot';
import { integer, listSkippingInvalid, optionalField } from '../../engine/core/schemas';
import { type Section, section } from '../../engine/core/section';
import { type Building, buildings } from '../buildings';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../shared';
import { type BuildingOptions, FIELDS_KEPT_ON_MOVE } from './building';

/** Schema of a building's field, with a `write` function if its value is saved in another form. */
type FieldFormat<T> =
  v.GenericSchema<unknown, T> | { read: v.GenericSchema<unknown, T>; write: (value: T) => unknown };

type FieldFormats = { [K in keyof BuildingOptions]: FieldFormat<NonNullable<Building[K]> | null> };

interface FieldOptions<F> {
  /** Updates a building after its fields have been loaded, or received from the host. */
  afterLoad?(
    building: Building,
    oldValues: Pick<Building, keyof F & keyof Building>,
    isFromHost: boolean,
  ): void;
  /** Converts a saved game that is older than these fields to rows: `[id, …fields]`. */
  readOldSave?(raw: Readonly<Record<string, unknown>>): [number, ...unknown[]][];
}

const fieldSections: [name: string, Section][] = [];

/** Returns the sections for the saved game. They are loaded right after the buildings. */
export const buildingFieldSections = (): readonly (readonly [string, Section])[] => fieldSections;

/** Rounds a number to one decimal place for saving; a missing value becomes 0. */
const toSavedValue = (value: unknown) =>
  typeof value === 'number' ? Math.round(10 * value) / 10 : (value ?? 0);

/** Reads 0 as a missing value, because `toSavedValue` saves missing values as 0, even if the field isn't a number. */
const zeroAsMissingSchema = v.pipe(
  v.literal(0),
  v.transform(() => undefined),
);

/**
 * Makes buildings of one kind keep more fields than position, level and feed:
 * `defineBuildingFields('bestas', isTurret, { ammo: integer(0, 99) })`. The fields are saved under `name`, kept when a
 * building is moved, and synchronised on a shared farm. Add new fields at the end: saved games rely on the order.
 */
export function defineBuildingFields<F extends FieldFormats>(
  name: string,
  isOfKind: (building: Building) => unknown,
  fields: F,
  { afterLoad, readOldSave }: FieldOptions<F> = {},
): void {
  const keys = Object.keys(fields) as (keyof F & keyof BuildingOptions)[];
  const codecs = Object.values(fields as Record<string, FieldFormat<unknown>>).map((field) =>
    'write' in field ? field : { read: field, write: toSavedValue },
  );
  FIELDS_KEPT_ON_MOVE.push(...keys);

  const write = () =>
    buildings
      .filter(isOfKind)
      .map((building) => [
        building.id,
        ...codecs.map(({ write }, i) => write(building[keys[i] as never])),
      ]);
  const read = listSkippingInvalid(
    v.tuple([
      integer(1),
      ...codecs.map((codec) => optionalField(v.union([codec.read, zeroAsMissingSchema]))),
    ]),
  );
  const applyRows = (rows: readonly (readonly unknown[])[], isFromHost: boolean) => {
    for (const [id, ...values] of rows) {
      const building = buildings.find((candidate) => candidate.id === id);
      if (!building || !isOfKind(building)) continue;
      const oldValues = Object.fromEntries(keys.map((key) => [key, building[key]]));
      keys.forEach((key, i) => {
        // a field that is missing in an older saved game keeps its initial value
        if (isFromHost || values[i] !== undefined) Object.assign(building, { [key]: values[i] });
      });
      afterLoad?.(building, oldValues as never, isFromHost);
    }
  };
  const load: Section['load'] = (saved, { savedData }) =>
    applyRows((saved as unknown[][] | undefined) ?? readOldSave?.(savedData) ?? [], false);
  fieldSections.push([name, section({ read, write, load })]);
  STATES_BY_MESSAGE_KEY[name] = defineSyncedState({
    getState: write,
    schema: read,
    applyState: (rows) => applyRows(rows, true),
  });
}
