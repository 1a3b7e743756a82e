import { beforeEach, expect, test, vi } from 'vitest';
import { addDays } from '../../engine/core/days';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { bag, give } from '../../farm/bag';
import { reward } from '../../farm/money';
import { closePanels } from '../../farm/page';
import { orderReserve, sellPrice } from '../../shell/market/trade';
import { profile } from '../../shell/profile/profile';
import { AUTO_OPENING_WINDOWS } from '../windows';
import { semEstado, semMetas } from './record';
import { semEntrega } from './steps';
import { SEM_EV, semFaltam, semFaltaTx, semTema } from './themes';
import '.';

// the dates in these tests are right for these themes only, so later ones are removed
const TESTED_THEMES = ['colheita', 'bichos', 'pesca', 'mina', 'encomenda'];
for (const themeKey of Object.keys(SEM_EV))
  if (!TESTED_THEMES.includes(themeKey)) delete SEM_EV[themeKey];

vi.useFakeTimers({ toFake: ['Date'] });
let clock = 100;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
const firstMonday = new Date(2026, 10, 30, 9);
const setDay = (day: number) => vi.setSystemTime(addDays(firstMonday, day, 9));
const passSecond = () => {
  clock += 1;
  FRAME_STEPS.semana?.(1);
};

beforeEach(() => {
  setDay(0);
  game.state = 'playing';
  game.day = 1;
  setFields(profile, { lvl: 1, semana: undefined, semAntes: undefined, semOuros: undefined });
});

test('each week has the next theme, and after the last one the first', () => {
  const themes = [-7, 0, 6, 7, 14, 21, 28, 35].map((day) => {
    setDay(day);
    return semTema();
  });
  expect(themes).toEqual([
    'encomenda',
    'colheita',
    'colheita',
    'bichos',
    'pesca',
    'mina',
    'encomenda',
    'colheita',
  ]);
  setDay(6);
  expect([semFaltam(), semFaltaTx(semFaltam())]).toEqual([1, 'Último dia!']);
});

test.each([
  [1, 0, [20, 60, 130]],
  [1, 4, [9, 30, 60]],
  [10, 3, [25, 70, 150]],
  [20, 0, [50, 155, 340]],
])(
  'goals of a player with level %i who begins on day %i of a harvest week',
  (level, day, goals) => {
    profile.lvl = level;
    setDay(day);
    expect(semMetas(semEstado())).toEqual(goals);
    profile.lvl = 40; // the goals of a week that has begun stay
    expect(semMetas(semEstado())).toEqual(goals);
  },
);

test('two steps that are reached at once give one prize each, and the crop of the week sells for twice the price', () => {
  const doubledPrice = sellPrice('cenoura');
  expect(semEstado().planta).toBe('cenoura');
  setDay(7);
  expect(doubledPrice).toBe(2 * sellPrice('cenoura'));
  setDay(0);
  const { coins: coinsBefore } = game;
  reward('colheitas', 0, 60);
  reward('peixes', 0, 900);
  for (let secondsPassed = 0; secondsPassed < 3; secondsPassed++) passSecond();
  expect([game.coins - coinsBefore, semEstado().pg, bag.inv.ferro]).toEqual([250 + 700, 2, 5]);
  profile.semana = structuredClone(profile.semana); // saved and loaded
  passSecond();
  expect(game.coins - coinsBefore).toBe(950);
  setDay(7);
  passSecond();
  expect(semEstado()).toMatchObject({ ev: 'bichos', p: 0, pg: 0 });
  setDay(0); // the clock was wrong for a moment
  passSecond();
  expect([semEstado().pg, game.coins - coinsBefore]).toEqual([2, 950]);
});

test('a new theme changes later weeks, but not the current one', () => {
  setDay(2);
  reward('colheitas', 0, 60);
  expect(semEstado()).toMatchObject({ ev: 'colheita', p: 60 });
  const { colheita: harvestTheme, ...otherThemes } = SEM_EV;
  try {
    for (const themeKey of Object.keys(SEM_EV)) delete SEM_EV[themeKey];
    Object.assign(SEM_EV, { nova: harvestTheme }, { colheita: harvestTheme }, otherThemes);
    expect(semTema()).not.toBe('colheita');
    expect(semEstado()).toMatchObject({ ev: 'colheita', p: 60 });
  } finally {
    delete SEM_EV.nova;
  }
});

test('each of the city’s three orders is a step; the week’s window opens once, and not on a farm’s first day', () => {
  setDay(28);
  const { enc: orders = [] } = semEstado();
  expect([orders.length, AUTO_OPENING_WINDOWS.semana?.isDue(5)]).toEqual([3, false]);
  game.day = 2;
  expect(AUTO_OPENING_WINDOWS.semana?.isDue(5)).toBe(true);
  AUTO_OPENING_WINDOWS.semana?.open();
  closePanels();
  expect([AUTO_OPENING_WINDOWS.semana?.isDue(9), game.state]).toEqual([false, 'playing']);
  for (const [i, { k: item, n: count }] of orders.entries()) {
    semEntrega(i);
    expect(semEstado().p).toBe(i);
    give(item, count);
    expect(orderReserve(item)).toBe(count); // "sell all" keeps these items
    semEntrega(i);
    semEntrega(i);
    expect(semEstado()).toMatchObject({ p: i + 1, pg: i + 1 });
  }
  expect([profile.semOuros, bag.inv.diamante]).toEqual([1, 1]);
});
