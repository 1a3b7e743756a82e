import { expect, test, vi } from 'vitest';
import { GAME_BUILD } from '../engine/core/build-number';
import { game } from '../engine/core/game';
import { gameSaved } from '../farm/saved';
import { removeText } from './device';
import { updateGameIfOnline } from './outdated-page';
import { reloadGame } from './profile/profile-panel';

/** Loads the module again, as a newly opened page does. */
const openPage = (pageNumber: number) =>
  import(/* @vite-ignore */ `./outdated-page.ts?page=${pageNumber}`);

test('without storage, and while the server still delivers the older game, the page reloads only once', async () => {
  const forbiddenStorage = vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('no', 'SecurityError');
  });
  for (const pageNumber of [1, 2]) {
    const { recordVersion, isPageOutdated } = await openPage(pageNumber);
    recordVersion(GAME_BUILD + 1);
    expect(isPageOutdated()).toBe(pageNumber === 1);
    removeText('trv-versao'); // the next page doesn't have this page's memory
  }
  forbiddenStorage.mockRestore();
});

test('a device with a full storage records the version as soon as there is room', async () => {
  const fullStorage = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await openPage(3);
  fullStorage.mockRestore();
  gameSaved();
  expect(localStorage.getItem('trv-versao')).toBe(`${GAME_BUILD}`);
});

test('the page does not reload if the player has started a game before the server responds', async () => {
  const reloadMock = vi.fn();
  const restoreReload = reloadGame.replace(reloadMock);
  const fetchSpy = vi.spyOn(window, 'fetch');
  for (const state of ['menu', 'playing'] as const) {
    fetchSpy.mockResolvedValueOnce(new Response('<canvas id="game">'));
    game.state = 'menu';
    const update = updateGameIfOnline(() => {});
    game.state = state;
    await update;
  }
  expect(reloadMock).toHaveBeenCalledTimes(1);
  game.state = 'menu';
  fetchSpy.mockRestore();
  restoreReload();
});
