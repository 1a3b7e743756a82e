import * as v from 'valibot';
import { may, or, whole } from '../engine/core/outside';
import { SAVE_KEY } from '../farm/saved';
import { readText, removeText, writeText } from './device';

// The texts of kept farms on this device: no page writes over what it hasn't seen.

/** Keep texts that took harm, or whose farm gave way to a new one; the first ones are never written over. */
export const SPARE_KEYS = ['trv-save-3-copia', 'trv-save-3-copia-2', 'trv-save-3-copia-3'];
const BEFORE_KEY = 'trv-save-3-antes';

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

/** What this page last read or wrote under a key; null: nothing was there. */
const seen = new Map<string, string | null>();

/** The farm in a text; none when there is none, or something else. */
export function farmIn(text: string | null): Record<string, unknown> | null {
  try {
    const farm = v.parse(v.record(v.string(), v.unknown()), JSON.parse(text ?? ''));
    return KNOWN.some((field) => Object.hasOwn(farm, field)) ? farm : null;
  } catch {
    return null; // not even a record
  }
}

export const summaryOf = (farm: Readonly<Record<string, unknown>>): Summary =>
  v.parse(summary, { day: undefined, coins: undefined, ...farm });

/**
 * The farm kept on this device, for who hands it on. This page has not seen it by that: if another
 * one has written it, it still counts as newer.
 */
export const keptFarm = () => farmIn(readText(SAVE_KEY));

/** Looks for the farm kept on this device. */
export function lookForSave(): Found {
  const text = readText(SAVE_KEY);
  // storage that doesn't answer may still hold a farm: nothing is written over one that turns up
  seen.set(SAVE_KEY, text);
  if (text === null) return { farm: null, summary: null };
  const farm = farmIn(text);
  if (farm) return { farm, summary: summaryOf(farm) };
  return { farm: null, summary: null, broken: copyAside(text) ? 'copied' : 'alone' };
}

/** Keeps a text before something else takes its place; false when there is no room. */
export function copyAside(text: string): boolean {
  if (SPARE_KEYS.some((key) => readText(key) === text)) return true;
  const free = SPARE_KEYS.find((key) => readText(key) === null) ?? SPARE_KEYS.at(-1);
  return free !== undefined && writeText(free, text);
}

/** Copies the farm of this device aside as it stands, because not all of it could be read. */
export const copySave = () => copyAside(readText(SAVE_KEY) ?? '');

/** A new farm begins: the one before it stays aside. */
export function retireSave(): void {
  const text = readText(SAVE_KEY);
  if (text) writeText(BEFORE_KEY, text);
  removeText(SAVE_KEY);
  seen.set(SAVE_KEY, null);
}

/** Another page has written there since this one last looked. */
export const newerKept = (key: string) => {
  const text = readText(key);
  return text !== null && seen.has(key) && seen.get(key) !== text;
};

/** Writes a farm, unless another page has written a newer one meanwhile. */
export function keepFarm(key: string, text: string): 'kept' | 'full' | 'newer' {
  if (newerKept(key)) return 'newer';
  return putFarm(key, text) ? 'kept' : 'full';
}

/** Writes a farm over whatever is there: the player wants this one. */
export function putFarm(key: string, text: string): boolean {
  if (!writeText(key, text)) return false;
  seen.set(key, text);
  return true;
}
