import { afterEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { closePanels } from '../../farm/page';
import { acctSet } from '../../online/account/state';
import { openBag } from '../../shell/backpack/backpack';
import { updateHUD } from '../../shell/hud';
import { chatAbre } from './button';

afterEach(() => {
  closePanels();
  game.state = 'playing';
});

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

test('what is said leaves the field at once, and comes back when it didn’t arrive', async () => {
  acctSet({ token: 'a', user: { id: 1, nick: 'Ana' } });
  let line = true;
  vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    if (!line) throw new TypeError('no line');
    const said = { eu: { id: 1 }, msgs: [], gente: {} };
    return new Response(JSON.stringify(init?.method === 'GET' ? said : {}));
  });
  game.state = 'playing';
  await chatAbre('mundo');
  const field = () => document.querySelector<HTMLInputElement>('#chat input');
  await vi.waitFor(() => expect(field()?.disabled).toBe(false));
  const type = (text: string) => {
    const at = field();
    if (at) at.value = text;
    at?.dispatchEvent(new Event('input'));
  };
  for (const left of ['', 'Oi!']) {
    line = !left;
    type('Oi!');
    field()?.form?.requestSubmit();
    expect(field()?.value).toBe('');
    await vi.waitFor(() => expect(field()?.value).toBe(left));
    await new Promise((done) => setTimeout(done));
  }
});
