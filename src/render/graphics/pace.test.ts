import { expect, test } from 'vitest';
import { isFrameDue, isTooSlow, newFrameTimes, newPace } from './pace';

/** Pictures played in each of some seconds, on a display of so many; `halts` are times without any. */
function played(hz: number, fps: number, late = 0) {
  const pace = newPace();
  const times: number[] = [];
  for (let n = 1; n <= 10 * hz; n++) {
    const now = (1000 * n) / hz + 0.7 * Math.sin(n) + (n > 5 * hz ? late : 0);
    if (isFrameDue(pace, now, fps)) times.push(now);
  }
  const gaps = times.slice(1).map((time, n) => time - (times[n] ?? 0));
  return { rate: Math.round(times.length / 10), least: Math.min(...gaps) };
}

test.each([
  [60, 0, 60],
  [60, 60, 60],
  [60.1, 60, 60],
  [59.9, 60, 60],
  [50, 60, 50],
  [75, 60, 60],
  [90, 60, 60],
  [120, 60, 60],
  [144, 60, 60],
  [60, 30, 30],
  [90, 30, 30],
  [144, 30, 30],
])('a display of %d pictures, of which at most %d are wanted, plays %d', (hz, fps, rate) => {
  expect(Math.abs(played(hz, fps).rate - rate)).toBeLessThanOrEqual(1);
});

test('after a halt the next pictures are no closer together than before', () => {
  expect(played(60, 30, 21).least).toBeGreaterThan(30);
});

/** Seconds after which the game is found too slow, again and again, with pictures so far apart. */
function found(gap: (n: number) => number, seconds = 60) {
  const watch = newFrameTimes();
  const at: number[] = [];
  for (let now = 1000, n = 0; now < seconds * 1000; now += gap(n++)) {
    if (isTooSlow(watch, now)) at.push(Math.round(now / 1000 - 1));
  }
  return at;
}

test('a game that stays too slow is found so after it has settled, and after each step again', () => {
  expect(found(() => 50)).toEqual([]);
  expect(found(() => 51, 32)).toEqual([6, 14, 22, 30]);
});

test('a device that takes nearly a second for each picture is helped, too', () => {
  expect(found(() => 900)).not.toEqual([]);
});

test.each<[string, (n: number) => number]>([
  ['single halts', (n) => (n % 20 ? 16 : 400)],
  ['doors and loads', (n) => (n % 3 ? 16 : 900)],
  ['places that come in some long pictures', (n) => (n % 600 < 5 ? 800 : 16)],
  ['covered windows', () => 1000],
  ['a second of haste in every ten', (n) => (n % 300 < 12 ? 90 : 30)],
])('%s are no slow device', (_, gap) => {
  expect(found(gap)).toEqual([]);
});

/** What a picture costs some device, in ms, and the most pictures in a second, level by level. */
const LEVELS = [
  { work: 14, fps: 0 },
  { work: 13, fps: 60 },
  { work: 8, fps: 30 },
  { work: 7, fps: 30 },
];

test.each([
  ['the whole processor', 1, []],
  ['a quarter of it', 4, [7, 15]],
])('with %s the game finds its level within seconds, and stays there', (_, slower, steps) => {
  const pace = newPace();
  const watch = newFrameTimes();
  const at = [] as number[];
  const display = 1000 / 60;
  for (let now = 1000; now < 300_000; ) {
    const { work, fps } = LEVELS[at.length] ?? { work: 0, fps: 0 };
    const played = isFrameDue(pace, now, fps);
    if (played && isTooSlow(watch, now)) at.push(Math.round(now / 1000));
    now += played ? Math.ceil((work * slower) / display) * display : display;
  }
  expect(at).toEqual(steps);
});
