import { expect, test } from 'vitest';
import { createFramePace, createFrameTimes, isFrameDue, isGameTooSlow } from './frame-rate';

/**
 * Simulates ten seconds on a display of `displayRate` Hz, with a pause of `pause` ms in the middle. Returns the frames
 * drawn per second, and the shortest time between two of them.
 */
function simulateDisplay(displayRate: number, fps: number, pause = 0) {
  const pace = createFramePace();
  const drawTimes: number[] = [];
  for (let frame = 1; frame <= 10 * displayRate; frame++) {
    const now =
      (1000 * frame) / displayRate + 0.7 * Math.sin(frame) + (frame > 5 * displayRate ? pause : 0);
    if (isFrameDue(pace, now, fps)) drawTimes.push(now);
  }
  const intervals = drawTimes.slice(1).map((time, index) => time - (drawTimes[index] ?? 0));
  return { rate: Math.round(drawTimes.length / 10), shortestInterval: Math.min(...intervals) };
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
])(
  'a display of %d Hz with a limit of %d frames per second (0: none) draws %d',
  (displayRate, fps, rate) => {
    expect(Math.abs(simulateDisplay(displayRate, fps).rate - rate)).toBeLessThanOrEqual(1);
  },
);

test('after a pause, the next frames are no closer together than before', () => {
  expect(simulateDisplay(60, 30, 21).shortestInterval).toBeGreaterThan(30);
});

/** Returns the times, in seconds, at which the graphics would be reduced. `intervalOf` is the time after each frame. */
function findReductionTimes(intervalOf: (frame: number) => number, seconds = 60) {
  const frameTimes = createFrameTimes();
  const reductionTimes: number[] = [];
  for (let now = 1000, frame = 0; now < seconds * 1000; now += intervalOf(frame++)) {
    if (isGameTooSlow(frameTimes, now)) reductionTimes.push(Math.round(now / 1000 - 1));
  }
  return reductionTimes;
}

test('if the game stays too slow, the graphics are reduced after 6 seconds, then every 8 seconds', () => {
  expect(findReductionTimes(() => 50)).toEqual([]);
  expect(findReductionTimes(() => 51, 32)).toEqual([6, 14, 22, 30]);
});

test('the graphics are also reduced on a device that needs nearly a second for each frame', () => {
  expect(findReductionTimes(() => 900)).not.toEqual([]);
});

test.each<[string, (frame: number) => number]>([
  ['single long frames', (frame) => (frame % 20 ? 16 : 400)],
  ['loading times', (frame) => (frame % 3 ? 16 : 900)],
  ['a few long frames when a place is entered', (frame) => (frame % 600 < 5 ? 800 : 16)],
  ['one frame per second in a covered window', () => 1000],
  ['one slow second in every ten', (frame) => (frame % 300 < 12 ? 90 : 30)],
])('the graphics are not reduced because of %s', (_, intervalOf) => {
  expect(findReductionTimes(intervalOf)).toEqual([]);
});

/** Time that a device needs for a frame, in ms, and the limit of frames per second, after each reduction. */
const LEVELS = [
  { frameCost: 14, fps: 0 },
  { frameCost: 13, fps: 60 },
  { frameCost: 8, fps: 30 },
  { frameCost: 7, fps: 30 },
];

test.each([
  ['at full speed', 1, []],
  ['at a quarter of its speed', 4, [7, 15]],
])(
  'on a device %s, the graphics are reduced until the game is fast enough, and no further',
  (_, slowdown, expectedTimes) => {
    const pace = createFramePace();
    const frameTimes = createFrameTimes();
    const reductionTimes = [] as number[];
    const displayInterval = 1000 / 60;
    for (let now = 1000; now < 300_000; ) {
      const { frameCost, fps } = LEVELS[reductionTimes.length] ?? { frameCost: 0, fps: 0 };
      const isDrawn = isFrameDue(pace, now, fps);
      if (isDrawn && isGameTooSlow(frameTimes, now)) reductionTimes.push(Math.round(now / 1000));
      now += isDrawn
        ? Math.ceil((frameCost * slowdown) / displayInterval) * displayInterval
        : displayInterval;
    }
    expect(reductionTimes).toEqual(expectedTimes);
  },
);
