import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { set } from '../engine/core/set';
import { banner } from '../engine/effects/banner';
import { START } from '../engine/world/landmarks';
import { bag } from './bag';
import {
  clearTiles,
  createTilledBed,
  makeTile,
  plant,
  setSoil,
  setWet,
  tiles,
  updateCrops,
} from './beds';
import { giveBuff } from './buffs';
import { buildings } from './buildings';
import { CYCLE, clockText, DAY_LEN, hourNow, isNight, updateClock } from './clock';
import { dawn, marketDawn, pomarDawn, workersDawn } from './dawn';
import { netMode } from './deed';
import { produceAt } from './feeding';
import { setHouseLevel } from './house';
import { housePlace } from './interior/room';
import { eveningAndNightAt } from './lighting';
import { calmMode, clearHaunts, fullMoon, nightRaid, queenNight, type Raid } from './night';
import { saveGame, toast } from './page';
import { inside, player } from './player';
import { seasonWhen } from './seasons';
import { faint, sleep } from './sleep';
import { rollWeather } from './weather';

/** Everything the farm told, banners as "title | line". */
let told: string[] = [];
let undo: (() => void)[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  told = [];
  undo = [
    banner.replace((title, sub) => void told.push(sub ? `${title} | ${sub}` : title)),
    toast.replace((text) => void told.push(text)),
  ];
  set(game, { state: 'playing', day: 1, t: 0, coins: 50 });
  buildings.length = 0;
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  vi.restoreAllMocks();
  for (const back of undo.reverse()) back();
  clearTiles();
});

const answer = <F extends (...args: never[]) => unknown>(
  hook: { replace(next: F): () => void },
  next: F,
) => undo.push(hook.replace(next));

test('a week goes by: a carrot, watered each morning, ripens, and summer comes', () => {
  const carrot = makeTile(0, 0);
  setSoil(carrot, true);
  plant(carrot, 'cenoura');
  while (game.day < 8) {
    if (game.t === 0) {
      expect([...tiles.values()].every((tile) => !tile.wet)).toBe(true);
      setWet(carrot, true);
    }
    updateClock(1);
    updateCrops(1);
  }
  expect(told.filter((line) => line === 'Anoiteceu | Noite tranquila na fazenda').length).toBe(7);
  expect(told[1]).toBe('Dia 2 | A terra secou: hora de regar');
  expect(told.at(-1)).toBe(
    'O verão chegou! | Dia 8 · Sementes da estação: cenoura, milho, abóbora, tomate e girassol',
  );
  expect(carrot.crop?.stage).toBe(3);
});

test('the clock runs on to 30 and is read in tens of minutes', () => {
  for (const [t, text, hour] of [
    [0, '06:00', 6],
    [DAY_LEN, '20:00', 20],
    [CYCLE - 0.01, '05:50', 29.999],
  ] as const) {
    game.t = t;
    expect(clockText()).toBe(text);
    expect(hourNow()).toBeCloseTo(hour, 2);
  }
});

test("a guest's clock waits for the new day, but night falls there too", () => {
  answer(netMode, () => 'guest');
  answer(calmMode, () => false);
  game.t = DAY_LEN - 1;
  updateClock(1);
  expect(isNight()).toBe(true);
  updateClock(CYCLE);
  expect([game.day, game.t]).toEqual([1, 719.99]);
  expect(told).toEqual(['Anoiteceu | As assombrações vão sair da mata: proteja a fazenda']);
});

test('the boss of the full moon comes at nightfall, unless the night is calm', () => {
  let bosses = 0;
  answer(fullMoon, () => true);
  answer(queenNight, () => void bosses++);
  for (const calm of [true, false]) {
    answer(calmMode, () => calm);
    game.t = DAY_LEN - 1;
    updateClock(1);
  }
  expect(bosses).toBe(1);
  expect(told).toEqual([
    'Anoiteceu | Noite tranquila na fazenda',
    'Lua cheia! | O Lobisomem vai aparecer com os fogos-fátuos',
  ]);
});

test('evening and night by the hour', () => {
  const at = (h: number) => ({ ...eveningAndNightAt(h) });
  expect(at(12)).toEqual({ eve: 0, night: 0 });
  expect(at(18.5)).toEqual({ eve: 0.5, night: 0 });
  expect(at(24)).toEqual({ eve: 0, night: 1 });
  expect(at(29.75)).toEqual({ eve: 0.25, night: 0.25 });
});

test('the morning does its work in order, whatever the market does', () => {
  const steps: string[] = [];
  const coop = { id: 1, type: 'galinheiro', x: 0, z: 0, rot: 0, fed: true, fedT: 9, lvl: 1 };
  buildings.push({ ...coop, obs: [] }, { ...coop, obs: [], fed: false });
  const tile = makeTile(0, 0);
  setSoil(tile, true);
  setWet(tile, true);
  giveBuff('torta');
  player.hp = 20;
  bag.water = 0;
  answer(pomarDawn, () => void steps.push(`pomar do dia ${game.day}`));
  answer(produceAt, () => steps.push(`seco: ${!tile.wet}`));
  answer(clearHaunts, () => void steps.push('assombrações'));
  answer(workersDawn, () => {
    steps.push(`vida ${player.hp}, água ${bag.water}`);
    return 0;
  });
  answer(rollWeather, () => {
    steps.push('tempo');
    return false;
  });
  answer(marketDawn, () => {
    steps.push('mercado');
    throw new Error('fechado');
  });
  answer(saveGame, () => {
    steps.push(`salvo depois de "${told.at(-1)}"`);
    return true;
  });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  dawn();
  expect(log).toHaveBeenCalledOnce();
  expect(steps).toEqual([
    'pomar do dia 2',
    'seco: true',
    'assombrações',
    `vida 100, água ${game.waterMax}`,
    'tempo',
    'mercado',
    'salvo depois de "Dia 2 | 2 animais produziram durante a noite"',
  ]);
});

test.each<[string, Partial<Raid> | null, { hungry?: number; rain?: boolean }, string[]]>([
  [
    'lost plants come first, the rest later',
    { threat: 3, lost: 2, broke: 1 },
    { hungry: 1, rain: true },
    [
      'Dia 2 | Enquanto você dormia, as assombrações estragaram 2 plantas',
      'Hoje vai dar uma pancada de chuva: ela rega a horta',
      'Dica: o espantalho protege a horta à noite',
      'As assombrações quebraram a cerca de noite: conserte com o martelo',
    ],
  ],
  [
    'a fence that held',
    { threat: 3, held: true },
    {},
    [
      'Dia 2 | A horta protegida amanheceu inteirinha',
      'A cerca segurou as assombrações a noite toda',
    ],
  ],
  ['a hungry helper', null, { hungry: 1 }, ['Dia 2 | 1 trabalhador está sem comida na cozinha']],
  [
    'rain is told once',
    null,
    { rain: true },
    ['Dia 2 | Hoje vai dar uma pancada de chuva: ela rega a horta'],
  ],
])('the news of the morning: %s', (_name, raid, { hungry = 0, rain = false }, lines) => {
  answer(workersDawn, () => hungry);
  answer(rollWeather, () => rain);
  createTilledBed(0, 0, { crop: 'milho' });
  dawn(raid ? { threat: 0, lost: 0, broke: 0, held: false, ...raid } : undefined);
  vi.advanceTimersByTime(1500 + 2900 * 5);
  expect(told).toEqual(lines);
});

test('news that a new season pushed aside come first, and none reach the start screen', () => {
  game.day = 7;
  answer(workersDawn, () => 2);
  answer(marketDawn, () => 'Mercado: milho em alta hoje (+50%)');
  dawn();
  vi.advanceTimersByTime(1500);
  expect(told.slice(1)).toEqual(['2 trabalhadores estão sem comida na cozinha']);
  game.state = 'menu';
  vi.advanceTimersByTime(9999);
  expect(told.length).toBe(2);
});

test('sleep passes the night in the dark, and the world wakes even if the night fails', () => {
  const dark = () => document.getElementById('fade')?.classList.contains('on');
  game.t = 400;
  sleep('Boa noite...');
  sleep('Boa noite...');
  expect([game.state, dark(), told]).toEqual(['sleeping', true, ['Boa noite...']]);
  player.pos.set(30, 0, 30);
  vi.advanceTimersByTime(900);
  expect([game.day, game.t, player.pos.x, player.pos.z]).toEqual([2, 0, START.x, START.z]);
  vi.advanceTimersByTime(300);
  expect([game.state, dark()]).toEqual(['playing', false]);

  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  answer(nightRaid, () => {
    throw new Error('sem noite');
  });
  sleep('Boa noite...');
  vi.advanceTimersByTime(1200);
  expect([game.state, dark(), log.mock.calls.length]).toEqual(['playing', false, 1]);
});

test('indoors one wakes beside the bed, however large the room is', () => {
  inside.place = housePlace;
  const places = [1, 2, 4].map((lvl) => {
    setHouseLevel(lvl);
    sleep('Boa noite...');
    vi.advanceTimersByTime(1200);
    return player.pos.toArray().map((v) => Math.round(v * 10) / 10);
  });
  inside.place = null;
  setHouseLevel(1);
  expect(places).toEqual([
    [-1.5, 0, -0.9],
    [-2.3, 0, -1.4],
    [-4.6, 0, -2.7],
  ]);
});

test.each([
  [103, 78, 'Você acordou em casa e perdeu 25 moedas.'],
  [3, 3, 'Dia 2 | A terra secou: hora de regar'],
])('fainting with %d coins leaves %d', (before, after, last) => {
  game.coins = before;
  faint();
  vi.advanceTimersByTime(900 + 900);
  expect(told[0]).toBe('Você desmaiou...');
  expect([game.coins, told.at(-1)]).toEqual([after, last]);
});

test('the seasons of a crop in words', () => {
  expect(seasonWhen('mandioca')).toBe('no outono e no inverno');
  expect(seasonWhen('cenoura')).toBe('o ano todo');
});
