import * as v from 'valibot';
import { optionalField } from './schemas';

/** What sections can read about the farm that is being loaded, apart from their own saved value. */
export interface LoadedFarm {
  /** a new farm, without any saved data */
  isNew: boolean;
  /** all saved data, not validated: for farms that were saved before a section existed */
  savedData: Readonly<Record<string, unknown>>;
}

/**
 * Saves and loads one field of the saved game. A section is declared in the module whose state it saves.
 * `main/saved/sections.ts` lists all sections in the order of loading. It knows sections of upper layers only by name:
 * their modules add them with `SAVED_SECTIONS.cerca = section({…})`.
 */
export interface Section<S extends v.GenericSchema = v.GenericSchema> {
  /** schema of the saved value; an invalid value counts as missing */
  read: S;
  write(): unknown;
  /** removes the previous farm's models, labels, colliders and listeners from the world */
  clear?(): void;
  /** loads the saved value into the cleared world; `saved` is undefined if the value is missing, as on a new farm */
  load(saved: v.InferOutput<S> | undefined, loadedFarm: LoadedFarm): void;
  /**
   * What the player keeps when somebody else's farm is loaded: `true` for the whole section, or a list of its fields.
   * 'purse', for money, keeps the section only on a visit. On a visit, a list keeps the whole section, too.
   */
  own?: boolean | 'purse' | readonly string[];
  /** true if changes during a visit don't count at home: a player's position on another farm means nothing there */
  leftAtHome?: boolean;
}

/**
 * What the player keeps while another farm is loaded. true, for a shared farm that is loaded again during play: what
 * sections declare as `own`, apart from money; 'purse', for a visit: money, too; false: nothing.
 */
export type KeptParts = boolean | 'purse';

/** Sections of upper layers, by their names in `main/saved/sections.ts`. */
export const SAVED_SECTIONS: Record<string, Section> = {};

export const section = <S extends v.GenericSchema>(definition: Section<S>): Section => definition;

/**
 * Combines several sections into one, which saves each of them as a field. Modules can add more to `parts` until a farm
 * is loaded.
 */
export const combineSections = (parts: Readonly<Record<string, Section>>): Section => {
  const mapParts = <T>(work: (part: Section, field: string) => T) =>
    Object.fromEntries(Object.entries(parts).map(([field, part]) => [field, work(part, field)]));
  return section({
    read: v.lazy(() => v.object(mapParts(({ read: schema }) => optionalField(schema)))),
    write: () => mapParts((part) => part.write()),
    clear: () => void mapParts((part) => part.clear?.()),
    load: (saved: Record<string, unknown> | undefined, loadedFarm) =>
      void mapParts((part, field) => part.load(saved?.[field], loadedFarm)),
  });
};

/** Returns a section that saves one field of a state object. */
export const fieldSection = <R, K extends keyof R>(
  record: R,
  key: K,
  schema: v.GenericSchema<unknown, R[K]>,
  defaultValue: R[K],
  own: boolean | 'purse' = false,
) =>
  section({
    read: schema,
    write: () => record[key],
    load: (saved = defaultValue) => {
      record[key] = saved;
    },
    own,
  });
