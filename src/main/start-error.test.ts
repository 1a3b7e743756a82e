import { expect, test, vi } from 'vitest';
import { $ } from '../engine/core/page';
import '../shell/home/updates'; // the game imports it, too

vi.mock('./boot', () => ({ boot: () => Promise.reject(new Error('broken')) }));

test('if starting the game fails, the start screen shows an error and no buttons', async () => {
  const errorSpy = vi.spyOn(console, 'error').mockReturnValue();
  await import('./index');
  $('play')?.click();
  await vi.waitFor(() => expect($('menuLede')?.textContent).toContain('Recarregue a página'));
  expect([$('play'), $('modeOff'), $('modeOn')].every((button) => button?.hidden ?? true)).toBe(
    true,
  );
  expect(errorSpy).toHaveBeenCalledOnce();
});
