import { expect, test, vi } from 'vitest';
import { GAME_BUILD } from '../engine/core/build-number';
import { game } from '../engine/core/game';
import { gameSaved } from '../farm/saved';
import { removeText } from './device';
import { updateIfOnline } from './left-open';
import { reload } from './profile/profile-panel';

/** The page opens anew. */
const page = (n: number) => import(/* @vite-ignore */ `./left-open.ts?page=${n}`);

test('where storage is forbidden and the server still hands out the older game, the page opens anew once', async () => {
  const forbidden = vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('no', 'SecurityError');
  });
  for (const n of [1, 2]) {
    const { heardOf, leftOpen } = await page(n);
    heardOf(GAME_BUILD + 1);
    expect(leftOpen()).toBe(n === 1);
    removeText('trv-versao'); // the page's memory ends with it
  }
  forbidden.mockRestore();
});

test('a full device hears of a new version as soon as there is room', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await page(3);
  full.mockRestore();
  gameSaved();
  expect(localStorage.getItem('trv-versao')).toBe(`${GAME_BUILD}`);
});

test('who has begun to play by the time the server answers is not torn out of his game', async () => {
  const opens = vi.fn();
  const end = reload.replace(opens);
  const line = vi.spyOn(window, 'fetch');
  for (const state of ['menu', 'playing'] as const) {
    line.mockResolvedValueOnce(new Response('<canvas id="game">'));
    game.state = 'menu';
    const asked = updateIfOnline(() => {});
    game.state = state;
    await asked;
  }
  expect(opens).toHaveBeenCalledTimes(1);
  game.state = 'menu';
  line.mockRestore();
  end();
});
