import * as v from 'valibot';
import { optionalField } from './outside';

/** The farm that is being loaded, as far as its sections need more than their own field. */
export interface Farm {
  /** a new farm, without any saved data */
  fresh: boolean;
  /** all saved data, not validated: for farms that were saved before a section existed */
  raw: Readonly<Record<string, unknown>>;
}

/**
 * One field of the saved game, declared in the module whose state it saves. `main/saved/sections.ts` lists all of
 * them in the order of loading. Of those from upper layers it knows only the name; the module itself adds the
 * section: `SAVED_SECTIONS.cerca = section({…})`.
 */
export interface Section<S extends v.GenericSchema = v.GenericSchema> {
  /** schema of the saved value; an invalid value counts as missing */
  read: S;
  write(): unknown;
  /** removes the previous farm's models, labels, colliders and listeners from the world */
  clear?(): void;
  /** loads the saved value into the cleared world; it is undefined if missing, as on a new farm */
  load(saved: v.InferOutput<S> | undefined, farm: Farm): void;
  /**
   * What the player keeps while he is on somebody else's farm: `true` for the whole section, or the names of its
   * fields. 'purse': kept only on a visit. On a visit, any of these keeps the whole section.
   */
  own?: boolean | 'purse' | readonly string[];
  /** True if nothing of it may come home from a visit, although it is the player's own: his position, for instance. */
  leftAtHome?: boolean;
}

/** What the player keeps while another farm is loaded. true: what is `own`; 'purse': his money, too; false: nothing. */
export type KeptParts = boolean | 'purse';

/** Sections of upper layers, by their names in `main/saved/sections.ts`. */
export const SAVED_SECTIONS: Record<string, Section> = {};

export const section = <S extends v.GenericSchema>(plan: Section<S>): Section => plan;

/** Combines several sections into one, as its fields. Modules may still add some until a farm is loaded. */
export const combineSections = (parts: Readonly<Record<string, Section>>): Section => {
  const each = <T>(work: (part: Section, field: string) => T) =>
    Object.fromEntries(Object.entries(parts).map(([field, part]) => [field, work(part, field)]));
  return section({
    read: v.lazy(() => v.object(each(({ read }) => optionalField(read)))),
    write: () => each((part) => part.write()),
    clear: () => void each((part) => part.clear?.()),
    load: (saved: Record<string, unknown> | undefined, farm) =>
      void each((part, field) => part.load(saved?.[field], farm)),
  });
};

/** Returns a section that saves one field of a state object. */
export const fieldSection = <R, K extends keyof R>(
  record: R,
  key: K,
  read: v.GenericSchema<unknown, R[K]>,
  defaultValue: R[K],
  own: boolean | 'purse' = false,
) =>
  section({
    read,
    write: () => record[key],
    load: (saved = defaultValue) => {
      record[key] = saved;
    },
    own,
  });
