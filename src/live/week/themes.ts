import { dayAfter } from '../../engine/core/days';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import { itemName } from '../../farm/items';
import { inSeason } from '../../farm/seasons';
import { testSwitch } from '../test-switch';

export type ThemeKey = 'colheita' | 'bichos' | 'pesca' | 'mina' | 'encomenda';

interface WeekTheme {
  nome: string;
  ic: string;
  /** counters of the profile that it listens to */
  stats: readonly string[];
  un: readonly [one: string, many: string];
  /** what bronze, silver and gold take, before the player's level counts */
  metas: readonly [number, number, number];
  faz: string;
  /** its advantage; the crop is the week's */
  bonus: (crop: CropKey) => string;
}

/** One after the other, a week each. */
const SEM_ORDEM: readonly ThemeKey[] = ['colheita', 'bichos', 'pesca', 'mina', 'encomenda'];

export const SEM_EV: Readonly<Record<ThemeKey, WeekTheme>> = {
  colheita: {
    nome: 'Semana da Colheita',
    ic: 'milho',
    stats: ['colheitas'],
    un: ['colheita', 'colheitas'],
    metas: [40, 120, 260],
    faz: 'Colha na horta e no pomar.',
    bonus: (crop) => `${itemName(crop)} vale o DOBRO no mercado a semana toda.`,
  },
  bichos: {
    nome: 'Semana dos Bichos',
    ic: 'ovo',
    stats: ['produtos'],
    un: ['produto', 'produtos'],
    metas: [25, 80, 170],
    faz: 'Recolha ovo, leite, lã, mel e os outros produtos dos bichos.',
    bonus: () => 'Os bichos às vezes dão o produto em dobro.',
  },
  pesca: {
    nome: 'Semana da Pesca',
    ic: 'tilapia',
    stats: ['peixes'],
    un: ['peixe', 'peixes'],
    metas: [10, 30, 65],
    faz: 'Pesque no lago ou no Vale do Outro Lado.',
    bonus: () => 'Às vezes vêm 2 peixes de uma vez.',
  },
  mina: {
    nome: 'Semana da Mina',
    ic: 'ouro',
    stats: ['pedras', 'minerios'],
    un: ['pedra ou minério', 'pedras e minérios'],
    metas: [30, 90, 190],
    faz: 'Quebre pedras na fazenda e minérios na mina.',
    bonus: () => 'Às vezes sai uma pedra ou um minério a mais.',
  },
  encomenda: {
    nome: 'Encomenda da Cidade',
    ic: 'mural',
    stats: [],
    un: ['entrega', 'entregas'],
    metas: [1, 2, 3],
    faz: 'A cidade encomendou 3 coisas grandes. Junte e entregue aqui.',
    bonus: () => 'Cada entrega é um degrau. As 3 entregues: ouro!',
  },
};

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
const test = testSwitch(
  'semana',
  Object.fromEntries(SEM_ORDEM.map((k) => [k, k])),
) as ThemeKey | null;

const turn = <T>(list: readonly T[], i: number) =>
  list[((i % list.length) + list.length) % list.length];

export const semTema = (monday = semSegunda()): ThemeKey =>
  test ?? turn(SEM_ORDEM, semIndice(monday)) ?? 'colheita';

/** The crop that brings twice as much in a week of harvest. */
export function semPlanta(monday = semSegunda()): CropKey {
  const crops = cropKeys().filter((k) => inSeason(k));
  return crops[Math.abs(semIndice(monday)) % crops.length] ?? 'cenoura';
}
