import { expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { closePanels } from '../../farm/page';
import { acctSet } from '../../online/account/state';
import { openBag } from '../../shell/backpack/backpack';
import { updateHUD } from '../../shell/hud';
import { chatAbre } from './button';

test('hands reach the chat and the buttons beside it, and none of them under a panel', async () => {
  acctSet({ token: 'a', user: { id: 1, nick: 'Ana' } });
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('no line'));
  game.state = 'playing';
  await chatAbre();
  updateHUD();
  expect([$('chat')?.hidden, $('chat')?.closest('#hud'), $('hud')?.inert]).toEqual([
    false,
    $('hud'),
    false,
  ]);
  closePanels();
  expect([$('chat')?.hidden, game.state]).toEqual([true, 'playing']);
  openBag();
  updateHUD();
  expect($('hud')?.inert).toBe(true);
});
