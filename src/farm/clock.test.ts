import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { setFields } from '../engine/core/set';
import { banner } from '../engine/effects/banner';
import { START } from '../engine/world/landmarks';
import { startAct } from './actions';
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
import { multiplayerRole } from './deed';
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

/** All messages that the player got. Banners are "title | subtitle". */
let messages: string[] = [];
let restoreHooks: (() => void)[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  messages = [];
  restoreHooks = [
    banner.replace((title, sub) => void messages.push(sub ? `${title} | ${sub}` : title)),
    toast.replace((text) => void messages.push(text)),
  ];
  setFields(game, { state: 'playing', day: 1, timeOfDay: 0, coins: 50 });
  buildings.length = 0;
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  vi.restoreAllMocks();
  for (const restore of restoreHooks.reverse()) restore();
  clearTiles();
});

const replaceHook = <F extends (...args: never[]) => unknown>(
  hook: { replace(next: F): () => void },
  next: F,
) => restoreHooks.push(hook.replace(next));

test('in a week, a carrot that is watered each morning ripens, and summer begins', () => {
  const carrot = makeTile(0, 0);
  setSoil(carrot, true);
  plant(carrot, 'cenoura');
  while (game.day < 8) {
    if (game.timeOfDay === 0) {
      expect([...tiles.values()].every((tile) => !tile.wet)).toBe(true);
      setWet(carrot, true);
    }
    updateClock(1);
    updateCrops(1);
  }
  expect(messages.filter((line) => line === 'Anoiteceu | Noite tranquila na fazenda').length).toBe(
    7,
  );
  expect(messages[1]).toBe('Dia 2 | A terra secou: hora de regar');
  expect(messages.at(-1)).toBe(
    'O verão chegou! | Dia 8 · Sementes da estação: cenoura, milho, abóbora, tomate e girassol',
  );
  expect(carrot.crop?.stage).toBe(3);
});

test('the hour goes from 6 to 30, and the clock shows steps of ten minutes', () => {
  for (const [timeOfDay, text, hour] of [
    [0, '06:00', 6],
    [DAY_LEN, '20:00', 20],
    [CYCLE - 0.01, '05:50', 29.999],
  ] as const) {
    game.timeOfDay = timeOfDay;
    expect(clockText()).toBe(text);
    expect(hourNow()).toBeCloseTo(hour, 2);
  }
});

test("a guest's clock stops before the new day, but begins the night by itself", () => {
  replaceHook(multiplayerRole, () => 'guest');
  replaceHook(calmMode, () => false);
  game.timeOfDay = DAY_LEN - 1;
  updateClock(1);
  expect(isNight()).toBe(true);
  updateClock(CYCLE);
  expect([game.day, game.timeOfDay]).toEqual([1, 719.99]);
  expect(messages).toEqual(['Anoiteceu | As assombrações vão sair da mata: proteja a fazenda']);
});

test('the boss of the full moon comes at nightfall, unless the night is calm', () => {
  let bossCount = 0;
  replaceHook(fullMoon, () => true);
  replaceHook(queenNight, () => void bossCount++);
  for (const isCalm of [true, false]) {
    replaceHook(calmMode, () => isCalm);
    game.timeOfDay = DAY_LEN - 1;
    updateClock(1);
  }
  expect(bossCount).toBe(1);
  expect(messages).toEqual([
    'Anoiteceu | Noite tranquila na fazenda',
    'Lua cheia! | O Lobisomem vai aparecer com os fogos-fátuos',
  ]);
});

test('the light changes to evening and night at certain hours', () => {
  const sharesAt = (h: number) => ({ ...eveningAndNightAt(h) });
  expect(sharesAt(12)).toEqual({ evening: 0, night: 0 });
  expect(sharesAt(18.5)).toEqual({ evening: 0.5, night: 0 });
  expect(sharesAt(24)).toEqual({ evening: 0, night: 1 });
  expect(sharesAt(29.75)).toEqual({ evening: 0.25, night: 0.25 });
});

test('dawn runs its steps in order, even if the market throws an error', () => {
  const steps: string[] = [];
  const henhouse = {
    id: 1,
    type: 'galinheiro',
    x: 0,
    z: 0,
    quarterTurns: 0,
    fed: true,
    fedT: 9,
    lvl: 1,
  };
  buildings.push({ ...henhouse, obs: [] }, { ...henhouse, obs: [], fed: false });
  const tile = makeTile(0, 0);
  setSoil(tile, true);
  setWet(tile, true);
  giveBuff('torta');
  player.hp = 20;
  bag.water = 0;
  replaceHook(pomarDawn, () => void steps.push(`pomar do dia ${game.day}`));
  replaceHook(produceAt, () => steps.push(`seco: ${!tile.wet}`));
  replaceHook(clearHaunts, () => void steps.push('assombrações'));
  replaceHook(workersDawn, () => {
    steps.push(`vida ${player.hp}, água ${bag.water}`);
    return 0;
  });
  replaceHook(rollWeather, () => {
    steps.push('tempo');
    return false;
  });
  replaceHook(marketDawn, () => {
    steps.push('mercado');
    throw new Error('fechado');
  });
  replaceHook(saveGame, () => {
    steps.push(`salvo depois de "${messages.at(-1)}"`);
    return true;
  });
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {});
  dawn();
  expect(logError).toHaveBeenCalledOnce();
  expect(steps).toEqual([
    'pomar do dia 2',
    'seco: true',
    'assombrações',
    `vida 100, água ${game.wateringCanCapacity}`,
    'tempo',
    'mercado',
    'salvo depois de "Dia 2 | 2 animais produziram durante a noite"',
  ]);
});

test.each<[string, Partial<Raid> | null, { hungry?: number; rain?: boolean }, string[]]>([
  [
    'lost plants are in the banner, other news follow',
    { raidStrength: 3, lost: 2, brokenFencePieceCount: 1 },
    { hungry: 1, rain: true },
    [
      'Dia 2 | Enquanto você dormia, as assombrações estragaram 2 plantas',
      'Hoje vai dar uma pancada de chuva: ela rega a horta',
      'Dica: o espantalho protege a horta à noite',
      'As assombrações quebraram a cerca de noite: conserte com o martelo',
    ],
  ],
  [
    'a fence that stopped all haunts',
    { raidStrength: 3, held: true },
    {},
    [
      'Dia 2 | A horta protegida amanheceu inteirinha',
      'A cerca segurou as assombrações a noite toda',
    ],
  ],
  [
    'a worker without a meal',
    null,
    { hungry: 1 },
    ['Dia 2 | 1 trabalhador está sem comida na cozinha'],
  ],
  [
    'rain is mentioned only once',
    null,
    { rain: true },
    ['Dia 2 | Hoje vai dar uma pancada de chuva: ela rega a horta'],
  ],
])(
  'the news of the morning: %s',
  (_title, raid, { hungry = 0, rain = false }, expectedMessages) => {
    replaceHook(workersDawn, () => hungry);
    replaceHook(rollWeather, () => rain);
    createTilledBed(0, 0, { crop: 'milho' });
    dawn(
      raid
        ? { raidStrength: 0, lost: 0, brokenFencePieceCount: 0, held: false, ...raid }
        : undefined,
    );
    vi.advanceTimersByTime(1500 + 2900 * 5);
    expect(messages).toEqual(expectedMessages);
  },
);

test('the banner of a new season postpones the main news, and no message appears on the start screen', () => {
  game.day = 7;
  replaceHook(workersDawn, () => 2);
  replaceHook(marketDawn, () => 'Mercado: milho em alta hoje (+50%)');
  dawn();
  vi.advanceTimersByTime(1500);
  expect(messages.slice(1)).toEqual(['2 trabalhadores estão sem comida na cozinha']);
  game.state = 'menu';
  vi.advanceTimersByTime(9999);
  expect(messages.length).toBe(2);
});

test('the screen is dark during sleep, and the player wakes up even if simulating the night fails', () => {
  const isDark = () => document.getElementById('fade')?.classList.contains('on');
  game.timeOfDay = 400;
  sleep('Boa noite...');
  sleep('Boa noite...');
  expect([game.state, isDark(), messages]).toEqual(['sleeping', true, ['Boa noite...']]);
  player.pos.set(30, 0, 30);
  vi.advanceTimersByTime(900);
  expect([game.day, game.timeOfDay, player.pos.x, player.pos.z]).toEqual([2, 0, START.x, START.z]);
  vi.advanceTimersByTime(300);
  expect([game.state, isDark()]).toEqual(['playing', false]);

  const logError = vi.spyOn(console, 'error').mockImplementation(() => {});
  replaceHook(nightRaid, () => {
    throw new Error('sem noite');
  });
  sleep('Boa noite...');
  vi.advanceTimersByTime(1200);
  expect([game.state, isDark(), logError.mock.calls.length]).toEqual(['playing', false, 1]);
});

test('a player who sleeps in the house wakes up beside the bed at every level of the house', () => {
  inside.place = housePlace;
  const positions = [1, 2, 4].map((level) => {
    setHouseLevel(level);
    sleep('Boa noite...');
    vi.advanceTimersByTime(1200);
    return player.pos.toArray().map((v) => Math.round(v * 10) / 10);
  });
  inside.place = null;
  setHouseLevel(1);
  expect(positions).toEqual([
    [-1.5, 0, -0.9],
    [-2.3, 0, -1.4],
    [-4.6, 0, -2.7],
  ]);
});

test.each([
  [103, 78, 'Você acordou em casa e perdeu 25 moedas.'],
  [3, 3, 'Dia 2 | A terra secou: hora de regar'],
])('a player who faints with %d coins has %d left', (coinsBefore, coinsAfter, lastMessage) => {
  game.coins = coinsBefore;
  startAct('machado');
  player.pushVelocity.set(0, 0, 8);
  faint();
  vi.advanceTimersByTime(900 + 900);
  expect([player.act, player.pushVelocity.z]).toEqual([null, 0]);
  expect(messages[0]).toBe('Você desmaiou...');
  expect([game.coins, messages.at(-1)]).toEqual([coinsAfter, lastMessage]);
});

test('the seasons in which a crop can be planted are written out', () => {
  expect(seasonWhen('mandioca')).toBe('no outono e no inverno');
  expect(seasonWhen('cenoura')).toBe('o ano todo');
});
