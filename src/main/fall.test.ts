import { expect, test, vi } from 'vitest';
import { $ } from '../engine/core/page';
import '../shell/home/following'; // comes with the game

vi.mock('./boot', () => ({ boot: () => Promise.reject(new Error('broken')) }));

test('a game that falls as it opens says so, and lets nobody wait at its gate', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  await import('./index');
  $('play')?.click();
  await vi.waitFor(() => expect($('menuLede')?.textContent).toContain('Recarregue a página'));
  expect([$('play'), $('modeOff'), $('modeOn')].every((way) => way?.hidden ?? true)).toBe(true);
  expect(errors).toHaveBeenCalledOnce();
});
