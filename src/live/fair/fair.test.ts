import { afterEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { STEPS } from '../../engine/core/steps';
import { banner } from '../../engine/effects/banner';
import { CROPS } from '../../engine/world/crop-kinds';
import { bag, give } from '../../farm/bag';
import { addBuilding } from '../../farm/building/building';
import { BUILDS } from '../../farm/catalogue';
import { SHARED } from '../../farm/shared';
import { net } from '../../online/net';
import { orderReserve } from '../../shell/market/trade';
import { NATAL } from '../christmas/state';
import { festaDeliver, festaEnsure } from './contest';
import { isFesta } from './fairs';
import './fair';

afterEach(() => {
  set(game, { day: 1, state: 'menu', coins: 0 });
  NATAL.quer = false;
});

test.each([
  [4, 'morango', 10, 600],
  [11, 'girassol', 8, 848],
  [18, 'abobora', 5, 780],
  [25, 'pamonha', 2, 800],
  [32, 'morango', 10, 600],
])('the fair of day %i asks for %s and is won once', (day, k, n, coins) => {
  game.day = day;
  bag.inv[k] = 0;
  game.coins = 0;
  STEPS.festa?.(0.1);
  expect(festaEnsure()).toMatchObject({ k, n, coins });
  give(k, n - 1);
  festaDeliver({});
  const kept = SAVED_SECTIONS.festa?.write();
  SAVED_SECTIONS.festa?.load(structuredClone(kept) as never, { fresh: false, raw: {} });
  expect([festaEnsure()?.got, game.coins]).toEqual([n - 1, 0]);
  expect(orderReserve(k)).toBe(1); // it isn't sold with all the rest
  give(k, 5);
  festaDeliver({});
  festaDeliver({});
  expect([game.coins, bag.inv[k], festaEnsure()?.done]).toEqual([coins, 4, true]);
  game.day++;
  STEPS.festa?.(0.1);
  expect(game.coins).toBe(coins);
});

test('what was brought to a contest in vain is paid at its price, once', () => {
  set(game, { day: 4, state: 'playing' });
  STEPS.festa?.(0.1);
  bag.inv.morango = 7;
  festaDeliver({});
  game.day = 5;
  for (const _ of [1, 2]) STEPS.festa?.(0.1);
  expect(game.coins).toBe(7 * (CROPS.morango.sell ?? 0));
});

test('who wins it for a friend’s farm reads that he did, the others that the farm did', () => {
  const titles: string[] = [];
  const back = banner.replace((title) => void titles.push(title));
  const contest = { day: 4, k: 'morango', n: 10, got: 9, done: false, coins: 600 };
  for (const id of [2, 3]) {
    net.me = { id, nick: 'Ana' };
    SHARED.fe?.take(contest);
    SHARED.fe?.take({ ...contest, got: 10, done: true, by: 2 });
  }
  back();
  net.me = null;
  expect(titles).toEqual(['A fazenda ganhou o concurso!']);
});

test('its decorations are offered that day only, stay, and Christmas takes its place', () => {
  const offered = () => [BUILDS.bandeirinha?.today?.(), BUILDS.fogueira?.today?.()];
  expect([3, 4, 5, 11].map((day) => isFesta(day))).toEqual([false, true, false, true]);
  game.day = 4;
  expect(offered()).toEqual([true, true]);
  const fire = addBuilding('fogueira', 10, 10, 0);
  game.day = 5;
  game.t = 0;
  STEPS.festa?.(0.1);
  expect([offered(), fire?.festa?.flame.visible]).toEqual([[false, false], false]);
  game.t = 600; // at night
  STEPS.festa?.(0.1);
  expect(fire?.festa?.flame.visible).toBe(true);
  game.day = 4;
  NATAL.quer = true;
  expect([isFesta(), festaEnsure(), offered()]).toEqual([false, null, [false, false]]);
});
