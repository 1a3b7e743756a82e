import { dayAfter } from '../../engine/core/days';
import { once } from '../../engine/core/once';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import type { Counter } from '../../farm/money';
import { inSeason } from '../../farm/seasons';
import { testSwitch } from '../test-switch';

/** A week's theme. Each is a file of its own, which this folder's door names. */
export interface WeekTheme {
  nome: string;
  ic: string;
  /** counters of the profile that it listens to */
  stats: readonly Counter[];
  un: readonly [one: string, many: string];
  /** what bronze, silver and gold take, before the player's level counts */
  metas: readonly [number, number, number];
  faz: string;
  /** its advantage; the crop is the week's */
  bonus: (crop: CropKey) => string;
}

/** One after the other, a week each. Saved games know them by their keys. */
export const SEM_EV: Record<string, WeekTheme> = {};

/** The theme of a week's record. */
export const themeOf = (ev: string) => SEM_EV[ev] as WeekTheme;

/** Week 0 begins here. */
const SEM_BASE = new Date(2026, 10, 30);
const DAY = 86_400_000;

/** The midnight with which the week of a moment begins. */
export const semSegunda = (date = new Date()) => dayAfter(date, -((date.getDay() + 6) % 7));

/** An hour more or less in one of the weeks doesn't matter. */
const semIndice = (monday: Date) => Math.round((+monday - +SEM_BASE) / (7 * DAY));

/** The days that are left of a week, with today. */
export const semFaltam = (date = new Date()) => 7 - ((date.getDay() + 6) % 7);
export const semFaltaTx = (days: number) => (days <= 1 ? 'Último dia!' : `Termina em ${days} dias`);

/** The theme that this device was told to show. */
const test = once(() => ({
  theme: testSwitch('semana', Object.fromEntries(Object.keys(SEM_EV).map((k) => [k, k]))),
}));

const turn = <T>(list: readonly T[], i: number) =>
  list[((i % list.length) + list.length) % list.length];

export const semTema = (monday = semSegunda()): string =>
  test().theme ?? turn(Object.keys(SEM_EV), semIndice(monday)) ?? '';

/** A week that has begun keeps its theme, though a new one shifts the calendar. */
export const semVale = (ev: string) => Object.hasOwn(SEM_EV, ev) && (test().theme ?? ev) === ev;

/** The crop that brings twice as much in a week of harvest. */
export function semPlanta(monday = semSegunda()): CropKey {
  const crops = cropKeys().filter((k) => inSeason(k));
  return crops[Math.abs(semIndice(monday)) % crops.length] ?? 'cenoura';
}
