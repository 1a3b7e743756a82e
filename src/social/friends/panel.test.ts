import { expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { acctSet } from '../../online/account/state';
import { FRIENDS_POLL_INTERVAL } from '../people/friends';

vi.useFakeTimers({ toFake: ['setInterval'] });
const { amigosAbre } = await import('./panel');

test('friends are shown however slow the line is', async () => {
  acctSet({ token: 'a', user: { id: 1, nick: 'Ana' } });
  const lists = { pedidos: [], amigos: [{ id: 2, nick: 'Bento' }], enviados: [] };
  const lines: ((reply: Response) => void)[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(() => new Promise((come) => lines.push(come)));
  game.state = 'playing';
  amigosAbre();
  vi.advanceTimersByTime(2 * FRIENDS_POLL_INTERVAL);
  lines[0]?.(new Response(JSON.stringify(lists)));
  await vi.waitFor(() => expect($('amigos')?.textContent).toContain('Bento'));
});
