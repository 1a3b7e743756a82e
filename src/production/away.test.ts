import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { set } from '../engine/core/set';
import { buildWorld } from '../engine/world/build';
import { CROPS } from '../engine/world/crop-kinds';
import { bag, newBag } from '../farm/bag';
import { clearTiles, createTilledBed, isRipe } from '../farm/beds';
import { addBuilding, clearBuildings } from '../farm/building/building';
import { netMode } from '../farm/deed';
import { setHouseLevel } from '../farm/house';
import { stove } from '../farm/interior/stove';
import { toast } from '../farm/page';
import { catchUp } from '../farm/saved';
import { awayText, catchUpAfterPause, simulateAbsence } from './away';
import './bees/hives';
import './stations/buildings';
import { stationStart, stationTake } from './stations/station';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  vi.useFakeTimers();
  set(bag, newBag());
  set(game, { state: 'playing', t: 100 });
  setHouseLevel(2); // crops grow as their table says
  said.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  clearBuildings();
  clearTiles();
  stove.recipe = null;
});

test('a night away: what was watered, fed, cooked and ordered is ready, once', () => {
  const bed = createTilledBed(0, 0, { wet: true, crop: 'cenoura', g: 10 });
  const dry = createTilledBed(1, 0, { crop: 'cenoura', g: 10 });
  const mill = addBuilding('celeiro', 5, 4);
  bag.inv.milho = 10;
  stationStart({ id: mill.id, k: 'milho', n: 5 });
  expect([bag.inv.milho, mill.job?.total]).toEqual([5, 40]);
  set(addBuilding('colmeia', -5, 4), { fed: true });
  set(stove, { recipe: 'bolo', t: 0, qty: 2, told: false });
  const day = [game.day, game.t];
  const got = simulateAbsence(2 * 86400);
  expect(got).toMatchObject({ crops: 1, stove: true, made: { racao: 20, mel: 2 } });
  expect([isRipe(bed), isRipe(dry), [game.day, game.t]]).toEqual([true, false, day]);
  expect(awayText(2 * 86400, got)).toBe(
    'Enquanto você esteve fora (8 h): 1 planta pronta · comida pronta no fogão · 2 potes de mel na colmeia · 20 rações no celeiro',
  );
  expect(awayText(60, simulateAbsence(60))).toBe('');
  stationTake({ id: mill.id });
  expect(bag.racao).toBe(23);
});

test.each([
  [59, '1 min'],
  [3599, '60 min'],
  [3659, '1 h'],
  [5400, '1 h 30 min'],
])('%i s away read as %s', (sec, text) => {
  const got = { crops: 2, animals: 0, works: 0, stove: false, made: {} };
  expect(awayText(sec, got)).toBe(`Enquanto você esteve fora (${text}): 2 plantas prontas`);
});

test('only an absence of half a minute counts, and none from the future or in a shared farm', () => {
  const ripens = (ms: number) => {
    const bed = createTilledBed(0, 0, { wet: true, crop: 'cenoura', g: CROPS.cenoura.grow - 20 });
    catchUp(Date.now() - ms);
    return isRipe(bed);
  };
  expect([ripens(29_000), ripens(-9e9), ripens(31_000)]).toEqual([false, false, true]);
  const shared = netMode.replace(() => 'host');
  expect(ripens(9e6)).toBe(false);
  shared();
  vi.advanceTimersByTime(2000);
  expect(said).toEqual(['Enquanto você esteve fora (1 min): 1 planta pronta']);
});

test('a farm grows on after any time without a picture, and once', () => {
  const bed = createTilledBed(0, 0, { wet: true, crop: 'cenoura', g: CROPS.cenoura.grow - 50 });
  /** How much it has grown by the next picture. */
  const after = (ms: number) => {
    const before = bed.crop?.g ?? 0;
    vi.advanceTimersByTime(ms);
    catchUpAfterPause();
    return Math.round((bed.crop?.g ?? 0) - before);
  };
  catchUpAfterPause();
  expect([after(20_000), after(40_000), after(16), after(3600_000)]).toEqual([0, 40, 0, 10]);
  expect(said).toEqual(['Enquanto você esteve fora (1 h): 1 planta pronta']);
});
