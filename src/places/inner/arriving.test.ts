import { Scene } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/timers';
import '../../shell/panels';
import { movePlayerTo } from '../../farm/doors';
import { closePanels, toast } from '../../farm/page';
import type { Place } from '../../farm/place';
import { inside, player } from '../../farm/player';

const toasts: string[] = [];
toast.replace((text) => void toasts.push(text));

/** Creates a place whose code is still being loaded. */
function createLoadingPlace() {
  const scene = new Scene();
  const load = { finishLoading: () => {}, failLoading: (_: Error) => {} };
  let isLoaded = false;
  const loading = new Promise<void>((done, fail) => {
    load.finishLoading = () => {
      isLoaded = true;
      done();
    };
    load.failLoading = fail;
  });
  const place: Place = {
    placeType: 2,
    areaIndex: 99,
    getScene: () => scene,
    getEntrance: () => ({ x: 500, z: 500, yaw: 0 }),
    ensureLoaded: () => isLoaded || loading,
    loadErrorText: 'Fechado.',
    getSpots: () => [],
    nothingNearbyText: '',
    keepInside: () => {},
  };
  return { place, ...load };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  game.state = 'playing';
  inside.place = null;
  player.pos.set(1, 0, 2);
  toasts.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Number of the current place (0 on the farm), x of the player, and state of the game. */
const currentState = () => [inside.place?.areaIndex ?? 0, player.pos.x, game.state];
const runPendingWork = () => vi.advanceTimersByTimeAsync(0);

test('the player moves once the place is loaded, and can do nothing else until then', async () => {
  const { place, finishLoading } = createLoadingPlace();
  const arrived = vi.fn();
  movePlayerTo(place, undefined, arrived);
  movePlayerTo(place, undefined, arrived); // the player presses the key again
  closePanels();
  await runPendingWork();
  expect([currentState(), arrived.mock.calls.length]).toEqual([[0, 1, 'panel'], 0]);
  finishLoading();
  await runPendingWork();
  expect([currentState(), arrived.mock.calls.length]).toEqual([[99, 500, 'playing'], 1]);
});

test.each([
  [
    'its code cannot be loaded',
    ({ failLoading }: ReturnType<typeof createLoadingPlace>) =>
      failLoading(new TypeError('offline')),
    0,
  ],
  ['loading never ends', () => {}, 15_000],
])(
  'the player stays outside the place and sees a message if %s',
  async (_, letHappen, waitTime) => {
    vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
    const load = createLoadingPlace();
    movePlayerTo(load.place);
    letHappen(load);
    await vi.advanceTimersByTimeAsync(waitTime);
    expect([currentState(), toasts]).toEqual([[0, 1, 'playing'], ['Fechado.']]);
  },
);

test('a move that waits for its place is cancelled when the farm is left', async () => {
  const { place, finishLoading } = createLoadingPlace();
  movePlayerTo(place);
  leaveFarm();
  expect(game.state).toBe('playing');
  finishLoading();
  await runPendingWork();
  expect(currentState()).toEqual([0, 1, 'playing']);
});
