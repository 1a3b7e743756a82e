import * as v from 'valibot';
import { optionalField } from './schemas';

/** What a section of the saved game can read about the farm that is being loaded, besides its own saved value. */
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
   * Set if this data belongs to the player, who keeps it on other players' farms:
   * - `true`: on visits and on shared farms
   * - 'purse': only on visits; on a shared farm it belongs to all players, like the money
   */
  own?: boolean | 'purse';
  /** true if the player gets the value from before a visit back when they return home, such as their old position */
  leftAtHome?: boolean;
}

/**
 * Which of the player's own data (see `Section.own`) stays unchanged when a farm is loaded:
 * - 'purse', for a visit: all of it
 * - `true`, for a shared farm that is loaded again during play: only what the players don't share, so no money
 * - `false`: none
 */
export type KeptPlayerData = boolean | 'purse';

/** Sections that modules of upper layers (see `CONTRIBUTING.md`) have added, by their names in the saved game. */
export const SAVED_SECTIONS: Record<string, Section> = {};

export const section = <S extends v.GenericSchema>(definition: Section<S>): Section => definition;

/**
 * Combines several sections into one, which saves each of them as a field. Modules can add more to `sections` until a
 * farm is loaded.
 */
export const combineSections = (sections: Readonly<Record<string, Section>>): Section => {
  const mapSections = <T>(convert: (innerSection: Section, field: string) => T) =>
    Object.fromEntries(
      Object.entries(sections).map(([field, innerSection]) => [
        field,
        convert(innerSection, field),
      ]),
    );
  return section({
    read: v.lazy(() => v.object(mapSections(({ read: schema }) => optionalField(schema)))),
    write: () => mapSections((innerSection) => innerSection.write()),
    clear: () => void mapSections((innerSection) => innerSection.clear?.()),
    load: (saved: Record<string, unknown> | undefined, loadedFarm) =>
      void mapSections((innerSection, field) => innerSection.load(saved?.[field], loadedFarm)),
  });
};

/** Returns a section that saves one field of a state object. */
export const fieldSection = <R, K extends keyof R>(
  state: R,
  key: K,
  schema: v.GenericSchema<unknown, R[K]>,
  defaultValue: R[K],
  own: boolean | 'purse' = false,
) =>
  section({
    read: schema,
    write: () => state[key],
    load: (saved = defaultValue) => {
      state[key] = saved;
    },
    own,
  });
