import { afterEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { bag } from '../farm/bag';
import { saveGame } from '../farm/page';
import { SAVE_KEY } from '../farm/saved';
import { acctSet } from '../online/account/state';
import { markPlayerIdle, storedFarmAt, storeFarm } from '../shell/save-file';
import { ajudaBusca } from '../social/help/delivery';
import { ANUNCIO } from './ads/state';
import './ads/video';
import { lojaEntregar } from './shop/delivery';

afterEach(() => vi.restoreAllMocks());

let saveTime = 0;
saveGame.replace(
  () => storeFarm(SAVE_KEY, { day: 1, inv: { ...bag.inv }, savedAt: ++saveTime }) === 'kept',
);

const helpItem = { id: 5, de: 9, nick: 'Ana', t: 'peixe', k: 'pabc12345', d: { p: 'lambari' } };

test.each([
  ['a gift', () => lojaEntregar('moedas_1', 'pres1')],
  ['a friend’s help', () => ajudaBusca(true)],
  [
    'a video’s prize',
    () => {
      ANUNCIO.video = {
        offerKind: 'vida',
        giveReward() {},
        onFailure: undefined,
        isLoading: false,
        giveUpTimer: 0,
      };
      (window as unknown as { trvAnuncioFim(kind: string, won: boolean): void }).trvAnuncioFim(
        'vida',
        true,
      );
    },
  ],
])(
  'a farm counts as played when it receives %s, even if the player is idle',
  async (_, receiveGoods) => {
    vi.spyOn(window, 'fetch').mockImplementation(
      async () => new Response(JSON.stringify({ itens: [helpItem], rev: null })),
    );
    acctSet({ token: 'a', user: { id: 1, nick: 'Rosa' } });
    game.state = 'playing';
    saveGame();
    markPlayerIdle();
    const timeBefore = saveTime;
    await receiveGoods();
    saveGame();
    const lastPlaySession = storedFarmAt(SAVE_KEY)?.linha as { em: number } | undefined;
    expect(lastPlaySession?.em).toBeGreaterThan(timeBefore);
  },
);

test('help from friends waits while the player is idle, who may be playing on another device', async () => {
  const fetchMock = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async () => new Response(JSON.stringify({ itens: [] })));
  acctSet({ token: 'a', user: { id: 1, nick: 'Rosa' } });
  game.state = 'playing';
  const startTime = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => startTime + 10 * 60_000);
  await ajudaBusca(true);
  expect(fetchMock).not.toHaveBeenCalled();
  window.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyW' }));
  await ajudaBusca(true);
  expect(fetchMock).toHaveBeenCalled();
});
