import { expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { bag } from '../../farm/bag';
import { saveGame } from '../../farm/page';
import { applyState } from '../../farm/saved';
import { cloudReturned } from '../../online/account/compare';
import '../../online/account/refused';
import { acctSet } from '../../online/account/state';
import '../../production/fishing/fishing';
import '../../shell/go-on';
import { farmAt, keepFarm, show, shown } from '../../shell/save-file';
import { nextTurn } from '../../shell/turns';
import { ajudaBusca } from './delivery';
import './help';

let now = Date.now();
saveGame.replace(() => {
  const inv = { ...bag.inv };
  return keepFarm(shown.key, { day: game.day, inv, savedAt: ++now }) === 'kept';
});
applyState.answer((farm) => {
  const { day, inv } = farm as { day: number; inv: typeof bag.inv };
  game.day = day;
  bag.inv = { ...inv };
});

test('help waits until it is known whether the farm has gone on elsewhere', async () => {
  acctSet({ token: 'a', user: { id: 1, nick: 'Rosa' } });
  show('trv-save-3-1');
  set(game, { state: 'playing', day: 2 });
  saveGame();
  const linha = nextTurn(farmAt(shown.key), ++now, null);
  const copy = { rev: 'x', build: 1, data: { day: 5, inv: {}, savedAt: now, linha } };
  let itens = [{ id: 5, de: 9, nick: 'Ana', t: 'peixe', k: 'pabc12345', d: { p: 'lambari' } }];
  let answer = () => {};
  const compared = new Promise<void>((done) => {
    answer = done;
  });
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    if (method === 'PUT') return new Response('{}', { status: 409 });
    if (url.endsWith('/ajuda/entregue')) itens = [];
    if (url.endsWith('/rev')) await compared;
    return new Response(JSON.stringify({ ...copy, itens }));
  });
  const met = cloudReturned();
  await ajudaBusca(true);
  answer();
  await met;
  await ajudaBusca(true);
  expect([game.day, bag.inv, itens]).toEqual([5, { lambari: 1 }, []]);
});
