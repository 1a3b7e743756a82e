import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { clearTiles, createTilledBed } from '../../farm/beds';
import { isTutorialOn, toast } from '../../farm/page';
import { isRaining, rollWeather } from '../../farm/weather';
import { loadWeather, showerNow, updateShowers, weather } from './showers';

const toasts: string[] = [];
toast.replace((text) => void toasts.push(text));

/** Seconds into the day at an hour before 20:00. */
const timeOfHour = (hour: number) => ((hour - 6) / 14) * 540;

const { next: realRandom } = randomSource;
beforeEach(() => {
  toasts.length = 0;
  setFields(game, { state: 'playing', day: 5, timeOfDay: timeOfHour(8) });
  loadWeather([], true);
});
afterEach(() => {
  randomSource.next = realRandom;
  clearTiles();
});

test('it never rains on the first two days or during the tutorial, and no shower lasts into the night', () => {
  randomSource.next = () => 0;
  game.day = 2;
  expect(rollWeather()).toBe(false);
  game.day = 3;
  const restoreTutorialOn = isTutorialOn.replace(() => true);
  expect(rollWeather()).toBe(false);
  restoreTutorialOn();
  expect(rollWeather()).toBe(true);
  expect(weather.showers).toEqual([
    [7.5, 9],
    [11, 12.5],
  ]);
  randomSource.next = realRandom;
  for (let round = 0; round < 2000; round++) {
    rollWeather();
    for (const [start, end] of weather.showers) {
      expect(start).toBeLessThan(end);
      expect(end).toBeLessThanOrEqual(19.5);
    }
  }
});

test('a shower waters all beds, even those tilled while it rains, and a message tells when it has ended', () => {
  const bed = createTilledBed(0, 0);
  game.state = 'menu';
  loadWeather([[8, 9]], true);
  expect(isRaining()).toBe(true); // the mill needs to know this when it catches up on loading
  game.state = 'playing';
  updateShowers(0.05);
  expect([bed.wet, weather.rainStrength, toasts]).toEqual([true, 1, []]); // the farm was loaded during the shower
  const lateBed = createTilledBed(1, 0);
  for (let frame = 0; frame < 11; frame++) updateShowers(0.05);
  expect(lateBed.wet).toBe(true);
  game.timeOfDay = timeOfHour(9);
  expect(showerNow()).toBe(false);
  updateShowers(0.05);
  game.timeOfDay = timeOfHour(8.5);
  game.state = 'panel';
  updateShowers(0.05); // no message appears while a panel is open
  game.state = 'playing';
  updateShowers(0.05);
  expect(toasts).toEqual(['A chuva parou. A horta ficou regada']);
});
