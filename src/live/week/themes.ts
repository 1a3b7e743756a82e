import { addDays } from '../../engine/core/days';
import { once } from '../../engine/core/once';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import type { CounterKey } from '../../farm/money';
import { inSeason } from '../../farm/seasons';
import { readTestSwitch } from '../test-switch';

/** A week's theme. Each theme is a module of its own, loaded by `week/index.ts`. */
export interface WeekTheme {
  name: string;
  icon: string;
  /** the profile's counters that count towards the goals */
  counters: readonly CounterKey[];
  /** what the goals count: "1 colheita", "2 colheitas" */
  unitNames: readonly [one: string, many: string];
  /** goals for bronze, silver and gold, before they are adjusted to the player */
  goals: readonly [number, number, number];
  /** tells the player what to do */
  taskText: string;
  /** describes the bonus; `crop` is the crop of the week */
  bonusText: (crop: CropKey) => string;
}

/** All themes, in the order of their weeks. Saved games contain their keys. */
export const SEM_EV: Record<string, WeekTheme> = {};

/** Returns a theme. The key must be valid: see `isThemeValid`. */
export const themeOf = (themeKey: string) => SEM_EV[themeKey] as WeekTheme;

/** The Monday of week 0. */
const SEM_BASE = new Date(2026, 10, 30);
const DAY_MS = 86_400_000;

/** Returns the midnight at which the week of `date` begins. */
export const semSegunda = (date = new Date()) => addDays(date, -((date.getDay() + 6) % 7));

/**
 * Returns the number of a week. It is rounded, since daylight saving time makes some weeks an hour longer or shorter.
 */
const semIndice = (monday: Date) => Math.round((+monday - +SEM_BASE) / (7 * DAY_MS));

/** Returns the number of days left in the week, including today. */
export const semFaltam = (date = new Date()) => 7 - ((date.getDay() + 6) % 7);
/** Returns the days left as text. */
export const semFaltaTx = (days: number) => (days <= 1 ? 'Último dia!' : `Termina em ${days} dias`);

/** Returns the theme that was chosen for a test in the page's address, such as "?semana=pesca". */
const readTestTheme = once(() => ({
  themeKey: readTestSwitch(
    'semana',
    Object.fromEntries(Object.keys(SEM_EV).map((key) => [key, key])),
  ),
}));

/** Returns the item at an index, as if the list were repeated endlessly in both directions. */
const cyclicItem = <T>(items: readonly T[], index: number) =>
  items[((index % items.length) + items.length) % items.length];

/** Returns the key of a week's theme. */
export const semTema = (monday = semSegunda()): string =>
  readTestTheme().themeKey ?? cyclicItem(Object.keys(SEM_EV), semIndice(monday)) ?? '';

/** True if a week that has begun can keep its theme. Adding a theme only changes the themes of later weeks. */
export const isThemeValid = (themeKey: string) =>
  Object.hasOwn(SEM_EV, themeKey) && (readTestTheme().themeKey ?? themeKey) === themeKey;

/** Returns the crop that sells for twice the price in a harvest week. */
export function semPlanta(monday = semSegunda()): CropKey {
  const crops = cropKeys().filter((crop) => inSeason(crop));
  return crops[Math.abs(semIndice(monday)) % crops.length] ?? 'cenoura';
}
