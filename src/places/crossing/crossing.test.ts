import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import { housePlace } from '../../farm/interior/room';
import { closePanels } from '../../farm/page';
import { isWindowOpen, registerWindow } from '../../shell/panels';
import { crossing, portoFade } from './crossing';

beforeEach(() => {
  vi.useFakeTimers();
  game.state = 'playing';
});
afterEach(() => {
  vi.useRealTimers();
  game.state = 'menu';
});

test('one trip at a time lands once, nothing ends it early, and nobody plays under a window', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const mid = vi.fn(() => {
    expect(game.state).toBe('playing');
    throw new Error('a stone on the beach');
  });
  let stands = () => {};
  const ready = () => new Promise<void>((done) => (stands = done));
  const trip = portoFade('…', mid, { ...housePlace, ready });
  void portoFade('…', mid);
  await vi.advanceTimersByTimeAsync(3000);
  closePanels();
  expect([mid.mock.calls.length, game.state, crossing.travel]).toEqual([0, 'panel', true]);
  stands();
  const closed = registerWindow({ close: () => {} });
  await vi.advanceTimersByTimeAsync(2000);
  void portoFade('…', mid); // a late press
  await vi.advanceTimersByTimeAsync(1000);
  await trip;
  expect([mid.mock.calls.length, game.state, crossing.travel]).toEqual([1, 'panel', false]);
  closed();
  expect(game.state).toBe('playing');
});

test('who is thrown back to the start screen on the way stays there', async () => {
  const mid = vi.fn();
  const trip = portoFade('…', mid);
  game.state = 'menu';
  await vi.advanceTimersByTimeAsync(4000);
  await trip;
  expect([mid.mock.calls.length, game.state, crossing.travel]).toEqual([0, 'menu', false]);
});

test('a trip ends with the farm on which it began, and never lands on the next', async () => {
  const mid = vi.fn();
  void portoFade('…', mid);
  leaveFarm();
  const { state } = game;
  game.state = 'panel'; // a window of the next farm
  await vi.advanceTimersByTimeAsync(5000);
  expect([state, mid.mock.calls.length, game.state, isWindowOpen()]).toEqual([
    'playing',
    0,
    'panel',
    false,
  ]);
});
