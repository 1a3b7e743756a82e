import { expect, test, vi } from 'vitest';
import { GAME_BUILD } from '../engine/core/build-number';
import { saved } from '../farm/saved';
import { removeText } from './device';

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
  saved();
  expect(localStorage.getItem('trv-versao')).toBe(`${GAME_BUILD}`);
});
