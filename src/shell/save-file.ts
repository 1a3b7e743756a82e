import * as v from 'valibot';
import { may, or, whole } from '../engine/core/outside';
import { SAVE_KEY } from '../farm/saved';
import { readText, removeText, writeText } from './device';

/** Keeps the text of a saved game that could not be read, or not whole. */
export const SPARE_KEY = 'trv-save-3-copia';

/** What the start screen tells of a farm. */
const summary = v.object({
  day: or(whole(1), 1),
  coins: or(whole(), 0),
  profile: may(v.object({ lvl: may(whole(1)) })),
});
export type Summary = v.InferOutput<typeof summary>;

/** One of these stands in every farm that was ever saved. */
const KNOWN = ['day', 'coins', 'inv', 'tiles'];

export interface Found {
  /** the farm as it was kept, still unread; none when there is none */
  farm: Record<string, unknown> | null;
  summary: Summary | null;
  /** there is a text that is no farm: a copy of it was put aside, or there was no room for one */
  broken?: 'copied' | 'alone';
}

/** Looks for the farm kept on this device. */
export function lookForSave(): Found {
  const text = readText(SAVE_KEY);
  if (text === null) return { farm: null, summary: null };
  try {
    const farm = v.parse(v.record(v.string(), v.unknown()), JSON.parse(text));
    if (KNOWN.some((field) => Object.hasOwn(farm, field))) {
      return { farm, summary: v.parse(summary, { day: undefined, coins: undefined, ...farm }) };
    }
  } catch {
    // not even a record
  }
  return { farm: null, summary: null, broken: copyAside(text) ? 'copied' : 'alone' };
}

/** Keeps a text before something else takes its place; false when there is no room. */
export const copyAside = (text: string) =>
  readText(SPARE_KEY) === text || writeText(SPARE_KEY, text);

export const removeSave = () => removeText(SAVE_KEY);
