import { expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { acctSet } from '../../online/account/state';
import { FRIENDS_POLL_INTERVAL } from '../people/friends';

vi.useFakeTimers({ toFake: ['setInterval'] });
const { amigosAbre } = await import('./panel');

test('the list of friends is shown even if the response takes longer than the polling interval', async () => {
  acctSet({ token: 'a', user: { id: 1, nick: 'Ana' } });
  const lists = { pedidos: [], amigos: [{ id: 2, nick: 'Bento' }], enviados: [] };
  const pendingReplies: ((reply: Response) => void)[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(
    () => new Promise((resolve) => pendingReplies.push(resolve)),
  );
  game.state = 'playing';
  amigosAbre();
  vi.advanceTimersByTime(2 * FRIENDS_POLL_INTERVAL);
  pendingReplies[0]?.(new Response(JSON.stringify(lists)));
  await vi.waitFor(() => expect($('amigos')?.textContent).toContain('Bento'));
});
