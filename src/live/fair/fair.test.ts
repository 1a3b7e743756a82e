import { afterEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { banner } from '../../engine/effects/banner';
import { CROPS } from '../../engine/world/crop-kinds';
import { bag, give } from '../../farm/bag';
import { addBuilding } from '../../farm/building/building';
import { BUILDS } from '../../farm/catalogue';
import { STATES_BY_MESSAGE_KEY } from '../../farm/shared';
import { net } from '../../online/net';
import { orderReserve } from '../../shell/market/trade';
import { NATAL } from '../christmas/state';
import { festaDeliver, festaEnsure } from './contest';
import { isFesta } from './fairs';
import './fair';

afterEach(() => {
  setFields(game, { day: 1, state: 'menu', coins: 0 });
  NATAL.isChristmas = false;
});

test.each([
  [4, 'morango', 10, 600],
  [11, 'girassol', 8, 848],
  [18, 'abobora', 5, 780],
  [25, 'pamonha', 2, 800],
  [32, 'morango', 10, 600],
])('the contest on day %i asks for %s and can be won once', (day, item, amount, coins) => {
  game.day = day;
  bag.inv[item] = 0;
  game.coins = 0;
  FRAME_STEPS.festa?.(0.1);
  expect(festaEnsure()).toMatchObject({ k: item, n: amount, coins });
  give(item, amount - 1);
  festaDeliver({});
  const savedContest = SAVED_SECTIONS.festa?.write();
  SAVED_SECTIONS.festa?.load(structuredClone(savedContest) as never, {
    isNew: false,
    savedData: {},
  });
  expect([festaEnsure()?.got, game.coins]).toEqual([amount - 1, 0]);
  expect(orderReserve(item)).toBe(1); // "sell all" keeps this item
  give(item, 5);
  festaDeliver({});
  festaDeliver({});
  expect([game.coins, bag.inv[item], festaEnsure()?.done]).toEqual([coins, 4, true]);
  game.day++;
  FRAME_STEPS.festa?.(0.1);
  expect(game.coins).toBe(coins);
});

test('items that were delivered to a lost contest are paid once, at their usual price', () => {
  setFields(game, { day: 4, state: 'playing' });
  FRAME_STEPS.festa?.(0.1);
  bag.inv.morango = 7;
  festaDeliver({});
  game.day = 5;
  for (const _ of [1, 2]) FRAME_STEPS.festa?.(0.1);
  expect(game.coins).toBe(7 * (CROPS.morango.sell ?? 0));
});

test('the other players read that the farm has won, but not the guest who delivered the last items', () => {
  const titles: string[] = [];
  const restoreBanner = banner.replace((title) => void titles.push(title));
  const contest = { day: 4, k: 'morango', n: 10, got: 9, done: false, coins: 600 };
  for (const id of [2, 3]) {
    net.me = { id, nick: 'Ana' };
    STATES_BY_MESSAGE_KEY.fe?.applyState(contest);
    STATES_BY_MESSAGE_KEY.fe?.applyState({ ...contest, got: 10, done: true, by: 2 });
  }
  restoreBanner();
  net.me = null;
  expect(titles).toEqual(['A fazenda ganhou o concurso!']);
});

test('decorations are offered only on the day of a fair and stay afterwards; during Christmas there is no fair', () => {
  const areDecorationsOffered = () => [
    BUILDS.bandeirinha?.isAvailableToday?.(),
    BUILDS.fogueira?.isAvailableToday?.(),
  ];
  expect([3, 4, 5, 11].map((day) => isFesta(day))).toEqual([false, true, false, true]);
  game.day = 4;
  expect(areDecorationsOffered()).toEqual([true, true]);
  const bonfire = addBuilding('fogueira', 10, 10, 0);
  game.day = 5;
  game.timeOfDay = 0;
  FRAME_STEPS.festa?.(0.1);
  expect([areDecorationsOffered(), bonfire?.festa?.flame.visible]).toEqual([[false, false], false]);
  game.timeOfDay = 600; // at night
  FRAME_STEPS.festa?.(0.1);
  expect(bonfire?.festa?.flame.visible).toBe(true);
  game.day = 4;
  NATAL.isChristmas = true;
  expect([isFesta(), festaEnsure(), areDecorationsOffered()]).toEqual([
    false,
    null,
    [false, false],
  ]);
});
