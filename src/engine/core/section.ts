import * as v from 'valibot';
import { may } from './outside';

/** What a section may look at besides its own part of the farm that is being loaded. */
export interface Farm {
  /** there is none: a new game begins */
  fresh: boolean;
  /** the whole record as it came, unread: for forms from before a section existed */
  raw: Readonly<Record<string, unknown>>;
}

/**
 * One entry of the saved game, described beside the thing that it keeps.
 * `main/saved/sections.ts` lists them under their names, in the order of loading. There a room of an
 * upper floor has a place that bears its name, and fills it: `SAVED.cerca = section({…})`.
 */
export interface Section<S extends v.GenericSchema = v.GenericSchema> {
  /** how it is read, wherever the farm comes from; what can't be read counts as missing */
  read: S;
  write(): unknown;
  /** takes the farm before off the world: models, labels, colliders, listeners */
  clear?(): void;
  /** lays this one on the cleared world; `saved` is missing in a new game, too */
  load(saved: v.InferOutput<S> | undefined, farm: Farm): void;
  /**
   * Stays with the player on a farm that he shares: all of it, or these fields of it. 'purse': only
   * while he visits another's, where everything stays that has any of these.
   */
  own?: boolean | 'purse' | readonly string[];
  /** What is his own, but has no meaning on a visit: at home it stays as he left it. */
  leftAtHome?: boolean;
}

/** What stays as it is while another farm is laid on the world: what is `own`, or the purse too. */
export type Keep = boolean | 'purse';

/** The sections of upper floors, by the names of their places. */
export const SAVED: Record<string, Section> = {};

export const section = <S extends v.GenericSchema>(plan: Section<S>): Section => plan;

/** Several sections as the fields of one, read when all rooms have added theirs. */
export const together = (parts: Readonly<Record<string, Section>>): Section => {
  const each = <T>(work: (part: Section, field: string) => T) =>
    Object.fromEntries(Object.entries(parts).map(([field, part]) => [field, work(part, field)]));
  return section({
    read: v.lazy(() => v.object(each(({ read }) => may(read)))),
    write: () => each((part) => part.write()),
    clear: () => void each((part) => part.clear?.()),
    load: (saved: Record<string, unknown> | undefined, farm) =>
      void each((part, field) => part.load(saved?.[field], farm)),
  });
};

/** A section that is one field of a state record. */
export const fieldSection = <R, K extends keyof R>(
  record: R,
  key: K,
  read: v.GenericSchema<unknown, R[K]>,
  first: R[K],
  own: boolean | 'purse' = false,
) =>
  section({
    read,
    write: () => record[key],
    load: (saved = first) => {
      record[key] = saved;
    },
    own,
  });
