import { dayAfter } from '../../engine/core/days';
import { once } from '../../engine/core/once';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import type { Counter } from '../../farm/money';
import { inSeason } from '../../farm/seasons';
import { testSwitch } from '../test-switch';

/** A week's theme. Each theme is a module of its own, loaded by `week/index.ts`. */
export interface WeekTheme {
  nome: string;
  ic: string;
  /** the profile's counters that count towards the goals */
  stats: readonly Counter[];
  un: readonly [one: string, many: string];
  /** goals for bronze, silver and gold, before they are adjusted to the player */
  metas: readonly [number, number, number];
  faz: string;
  /** describes the bonus; `crop` is the crop of the week */
  bonus: (crop: CropKey) => string;
}

/** Themes in the order of their weeks. Saved games refer to their keys. */
export const SEM_EV: Record<string, WeekTheme> = {};

/** Returns the theme with that key. */
export const themeOf = (ev: string) => SEM_EV[ev] as WeekTheme;

/** The Monday of week 0. */
const SEM_BASE = new Date(2026, 10, 30);
const DAY_MS = 86_400_000;

/** Returns the midnight at which the week of `date` begins. */
export const semSegunda = (date = new Date()) => dayAfter(date, -((date.getDay() + 6) % 7));

/**
 * Returns the number of a week. It is rounded, since daylight saving time makes some weeks an hour longer or shorter.
 */
const semIndice = (monday: Date) => Math.round((+monday - +SEM_BASE) / (7 * DAY_MS));

/** Returns the number of days left in the week, including today. */
export const semFaltam = (date = new Date()) => 7 - ((date.getDay() + 6) % 7);
export const semFaltaTx = (days: number) => (days <= 1 ? 'Último dia!' : `Termina em ${days} dias`);

/** Theme that the page's address has chosen for a test. */
const readTestTheme = once(() => ({
  theme: testSwitch('semana', Object.fromEntries(Object.keys(SEM_EV).map((k) => [k, k]))),
}));

const cyclicItem = <T>(list: readonly T[], i: number) =>
  list[((i % list.length) + list.length) % list.length];

export const semTema = (monday = semSegunda()): string =>
  readTestTheme().theme ?? cyclicItem(Object.keys(SEM_EV), semIndice(monday)) ?? '';

/** True if a week can keep its theme. New themes change the calendar, but not a week that has begun. */
export const isThemeValid = (ev: string) =>
  Object.hasOwn(SEM_EV, ev) && (readTestTheme().theme ?? ev) === ev;

/** Returns the crop that sells for twice the price in a harvest week. */
export function semPlanta(monday = semSegunda()): CropKey {
  const crops = cropKeys().filter((k) => inSeason(k));
  return crops[Math.abs(semIndice(monday)) % crops.length] ?? 'cenoura';
}
