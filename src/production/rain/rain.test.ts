import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { clearTiles, createTilledBed } from '../../farm/beds';
import { toast, tutorialOn } from '../../farm/page';
import { isRaining, rollWeather } from '../../farm/weather';
import { loadWeather, showerNow, updateShowers, weather } from './showers';

const said: string[] = [];
toast.replace((text) => void said.push(text));

/** Seconds into the day at an hour before 20:00. */
const at = (hour: number) => ((hour - 6) / 14) * 540;

const { next } = randomSource;
beforeEach(() => {
  said.length = 0;
  set(game, { state: 'playing', day: 5, t: at(8) });
  loadWeather([], true);
});
afterEach(() => {
  randomSource.next = next;
  clearTiles();
});

test('no rain on the first days or while a newcomer is led, and never into the night', () => {
  randomSource.next = () => 0;
  game.day = 2;
  expect(rollWeather()).toBe(false);
  game.day = 3;
  const led = tutorialOn.replace(() => true);
  expect(rollWeather()).toBe(false);
  led();
  expect(rollWeather()).toBe(true);
  expect(weather.sh).toEqual([
    [7.5, 9],
    [11, 12.5],
  ]);
  randomSource.next = next;
  for (let n = 0; n < 2000; n++) {
    rollWeather();
    for (const [from, to] of weather.sh) {
      expect(from).toBeLessThan(to);
      expect(to).toBeLessThanOrEqual(19.5);
    }
  }
});

test('a shower waters every bed, tilled in it or before, and says so when it begins and ends', () => {
  const bed = createTilledBed(0, 0);
  game.state = 'menu';
  loadWeather([[8, 9]], true);
  expect(isRaining()).toBe(true); // for all that catches up while the farm opens
  game.state = 'playing';
  updateShowers(0.05);
  expect([bed.wet, weather.amt, said]).toEqual([true, 1, []]); // loaded in the middle of it
  const late = createTilledBed(1, 0);
  for (let n = 0; n < 11; n++) updateShowers(0.05);
  expect(late.wet).toBe(true);
  game.t = at(9);
  expect(showerNow()).toBe(false);
  updateShowers(0.05);
  game.t = at(8.5);
  game.state = 'panel';
  updateShowers(0.05); // nobody looks at the sky now
  game.state = 'playing';
  updateShowers(0.05);
  expect(said).toEqual(['A chuva parou. A horta ficou regada']);
});
