import { beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { setFields } from '../../../engine/core/set';
import { bag } from '../../../farm/bag';
import '../port';
import {
  portoItens,
  portoLeft,
  portoPlano,
  portoPreco,
  portoVende,
  portoVendeTudo,
} from './selling';

const MORNING = 100;
const AFTERNOON = 300;

beforeEach(() => {
  setFields(game, { state: 'playing', day: 7, timeOfDay: MORNING, coins: 0 });
  setFields(bag.porto, { day: 0, sold: {} });
  bag.inv = { cenoura: 30, pedra: 9, tilapia: 55, ovo: 2 };
});

test('each shop buys its own goods at a higher price than the farm, and "sell all" leaves out materials', () => {
  expect([portoPreco('tilapia'), portoPreco('pedra')]).toEqual([24, 5]);
  expect(portoItens(1)).toEqual(['tilapia']);
  expect(portoItens(0).sort()).toEqual(['cenoura', 'ovo', 'pedra']);
  expect(portoPlano(0).sort()).toEqual([
    ['cenoura', 30],
    ['ovo', 2],
  ]);
  portoVende({ i: 1, k: 'cenoura', n: 1 });
  portoVende({ i: 0, k: 'tilapia', n: 1 });
  expect([bag.inv.cenoura, bag.inv.tilapia, game.coins]).toEqual([30, 55, 0]);
});

test('both shops share one limit for each half day', () => {
  portoVendeTudo({ i: 0 });
  expect(portoLeft()).toBe(8);
  portoVende({ i: 1, k: 'tilapia', n: 55 });
  expect([bag.inv.tilapia, portoLeft(), portoPlano(1)]).toEqual([47, 0, []]);
  game.timeOfDay = AFTERNOON;
  expect(portoLeft()).toBe(40);
  portoVende({ i: 1, k: 'tilapia', n: 2 });
  expect([portoLeft(), bag.porto.sold]).toEqual([38, { tilapia: 2 }]);
  game.day++;
  game.timeOfDay = MORNING;
  expect(portoLeft()).toBe(40);
});
