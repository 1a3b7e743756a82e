import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { setFields } from '../engine/core/set';
import { buildWorld } from '../engine/world/build';
import { CROPS } from '../engine/world/crop-kinds';
import { bag, newBag } from '../farm/bag';
import { clearTiles, createTilledBed, isRipe } from '../farm/beds';
import { addBuilding, clearBuildings } from '../farm/building/building';
import { multiplayerRole } from '../farm/deed';
import { setHouseLevel } from '../farm/house';
import { stove } from '../farm/interior/stove';
import { toast } from '../farm/page';
import { catchUp } from '../farm/saved';
import { advanceProduction, awayText, catchUpAfterPause } from './away';
import './bees/hives';
import './stations/buildings';
import { stationStart, stationTake } from './stations/station';

const toasts: string[] = [];
toast.replace((text) => void toasts.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  vi.useFakeTimers();
  setFields(bag, newBag());
  setFields(game, { state: 'playing', timeOfDay: 100 });
  setHouseLevel(2); // crops grow as their table says
  toasts.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  clearBuildings();
  clearTiles();
  stove.recipe = null;
});

test('after eight hours away, watered crops, honey, cooking and orders are ready, and only once', () => {
  const bed = createTilledBed(0, 0, { isWatered: true, crop: 'cenoura', grownTime: 10 });
  const dryBed = createTilledBed(1, 0, { crop: 'cenoura', grownTime: 10 });
  const mill = addBuilding('celeiro', 5, 4);
  bag.inv.milho = 10;
  stationStart({ id: mill.id, k: 'milho', n: 5 });
  expect([bag.inv.milho, mill.job?.total]).toEqual([5, 40]);
  setFields(addBuilding('colmeia', -5, 4), { fed: true });
  setFields(stove, { recipe: 'bolo', t: 0, qty: 2, told: false });
  const clockBefore = [game.day, game.timeOfDay];
  const report = advanceProduction(2 * 86400);
  expect(report).toMatchObject({
    ripeCropCount: 1,
    isDishReady: true,
    madeGoods: { racao: 20, mel: 2 },
  });
  expect([isRipe(bed), isRipe(dryBed), [game.day, game.timeOfDay]]).toEqual([
    true,
    false,
    clockBefore,
  ]);
  expect(awayText(2 * 86400, report)).toBe(
    'Enquanto você esteve fora (8 h): 1 planta pronta · comida pronta no fogão · 2 potes de mel na colmeia · 20 rações no celeiro',
  );
  expect(awayText(60, advanceProduction(60))).toBe('');
  stationTake({ id: mill.id });
  expect(bag.racao).toBe(23);
});

test.each([
  [59, '1 min'],
  [3599, '60 min'],
  [3659, '1 h'],
  [5400, '1 h 30 min'],
])('an absence of %i s is shown as "%s"', (seconds, text) => {
  const report = {
    ripeCropCount: 2,
    animalProductCount: 0,
    finishedJobCount: 0,
    isDishReady: false,
    madeGoods: {},
  };
  expect(awayText(seconds, report)).toBe(`Enquanto você esteve fora (${text}): 2 plantas prontas`);
});

test('a farm catches up after half a minute or more, but not on a shared farm or if it was saved in the future', () => {
  const ripensDuringAbsence = (ms: number) => {
    const bed = createTilledBed(0, 0, {
      isWatered: true,
      crop: 'cenoura',
      grownTime: CROPS.cenoura.grow - 20,
    });
    catchUp(Date.now() - ms);
    return isRipe(bed);
  };
  expect([
    ripensDuringAbsence(29_000),
    ripensDuringAbsence(-9e9),
    ripensDuringAbsence(31_000),
  ]).toEqual([false, false, true]);
  const restoreRole = multiplayerRole.replace(() => 'host');
  expect(ripensDuringAbsence(9e6)).toBe(false);
  restoreRole();
  vi.advanceTimersByTime(2000);
  expect(toasts).toEqual(['Enquanto você esteve fora (1 min): 1 planta pronta']);
});

test('after a pause without frames, the crops catch up, and only once', () => {
  const bed = createTilledBed(0, 0, {
    isWatered: true,
    crop: 'cenoura',
    grownTime: CROPS.cenoura.grow - 50,
  });
  /** Returns how many seconds the crop has grown by the next frame, `ms` milliseconds later. */
  const growthDuringPause = (ms: number) => {
    const grownBefore = bed.crop?.grownTime ?? 0;
    vi.advanceTimersByTime(ms);
    catchUpAfterPause();
    return Math.round((bed.crop?.grownTime ?? 0) - grownBefore);
  };
  catchUpAfterPause();
  expect([
    growthDuringPause(20_000),
    growthDuringPause(40_000),
    growthDuringPause(16),
    growthDuringPause(3600_000),
  ]).toEqual([0, 40, 0, 10]);
  expect(toasts).toEqual(['Enquanto você esteve fora (1 h): 1 planta pronta']);
});
