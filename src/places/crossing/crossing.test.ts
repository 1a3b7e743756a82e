import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/timers';
import { housePlace } from '../../farm/interior/room';
import { closePanels } from '../../farm/page';
import { isPlayerBusyInWindow, registerWindow } from '../../shell/panels';
import { boatTrip, portoFade } from './crossing';

beforeEach(() => {
  vi.useFakeTimers();
  game.state = 'playing';
});
afterEach(() => {
  vi.useRealTimers();
  game.state = 'menu';
});

test('only one trip runs at a time, it moves the player once, and the game stays paused under an open window', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const movePlayer = vi.fn(() => {
    expect(game.state).toBe('playing');
    throw new Error('a stone on the beach');
  });
  let finishLoading = () => {};
  const ensureLoaded = () => new Promise<void>((done) => (finishLoading = done));
  const trip = portoFade('…', movePlayer, { ...housePlace, ensureLoaded });
  void portoFade('…', movePlayer);
  await vi.advanceTimersByTimeAsync(3000);
  closePanels();
  expect([movePlayer.mock.calls.length, game.state, boatTrip.travel]).toEqual([0, 'panel', true]);
  finishLoading();
  const closeWindow = registerWindow({ close: () => {} });
  await vi.advanceTimersByTimeAsync(2000);
  void portoFade('…', movePlayer); // the player presses the key again towards the end of the trip
  await vi.advanceTimersByTimeAsync(1000);
  await trip;
  expect([movePlayer.mock.calls.length, game.state, boatTrip.travel]).toEqual([1, 'panel', false]);
  closeWindow();
  expect(game.state).toBe('playing');
});

test('a trip does not move the player if the game returns to the start screen meanwhile', async () => {
  const movePlayer = vi.fn();
  const trip = portoFade('…', movePlayer);
  game.state = 'menu';
  await vi.advanceTimersByTimeAsync(4000);
  await trip;
  expect([movePlayer.mock.calls.length, game.state, boatTrip.travel]).toEqual([0, 'menu', false]);
});

test('a trip ends when its farm is left, and does not move the player on the next farm', async () => {
  const movePlayer = vi.fn();
  void portoFade('…', movePlayer);
  leaveFarm();
  const { state } = game;
  game.state = 'panel'; // a window of the next farm
  await vi.advanceTimersByTimeAsync(5000);
  expect([state, movePlayer.mock.calls.length, game.state, isPlayerBusyInWindow()]).toEqual([
    'playing',
    0,
    'panel',
    false,
  ]);
});
