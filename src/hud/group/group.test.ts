import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { closePanels, toast } from '../../farm/page';
import { acctSet } from '../../online/account/state';
import { net, netAvisoTurma, newPeer } from '../../online/net';
import { netLeave } from '../../online/room/playing';
import { cashLog } from '../../online/together/ledger';
import { sleepState } from '../../online/together/sleeping';
import { volumeChosenFor } from '../../online/voice/voice';
import { H2 } from '../../shell/layout';
import { turmaAbre } from './panel';
import { turmaDesenha } from './strip';

const toasts: string[] = [];
toast.replace((text) => void toasts.push(text));
const room = { id: '7', name: '<i>Sítio</i>', owner: 'Beto', ownerId: 2, alwaysOn: false, max: 4 };

const textOf = (id: string) => $(id)?.textContent?.replace(/\s+/g, ' ').trim();
const shownNotices = () =>
  [...document.querySelectorAll('.tm-notice.passing > span:last-child')].map(
    (notice) => notice.textContent,
  );
const passTime = (ms: number) => {
  vi.advanceTimersByTime(ms);
  turmaDesenha();
};
const addPeer = (id: number, nick: string) => net.peers.set(id, newPeer(id, nick)).get(id);

beforeEach(() => {
  vi.useFakeTimers();
  toasts.length = cashLog.length = 0;
  game.state = 'playing';
  setFields(net, { role: 'guest', hostId: 2, me: { id: 1, nick: 'Ana' }, room });
  addPeer(2, 'Beto');
  turmaDesenha();
});
afterEach(() => {
  closePanels();
  passTime(6000);
  setFields(net, { role: null, room: null, me: null });
  net.peers.clear();
  setFields(sleepState, { counts: null, inBed: false });
  turmaDesenha();
  vi.useRealTimers();
});

test('the strip shows the friends in the room, and a plus sign while there is room for more', () => {
  const describeFaces = () => [textOf('tmRostos')?.replaceAll(' ', ''), $('tmRostos')?.ariaLabel];
  expect(describeFaces()).toEqual(['B+', 'Turma: Beto. Tocar abre o painel da turma']);
  addPeer(3, '<b>');
  addPeer(4, 'Caio');
  passTime(0);
  expect(describeFaces()).toEqual(['B<C', 'Turma: Beto, <b>, Caio. Tocar abre o painel da turma']);
  net.peers.clear();
  passTime(0);
  expect(describeFaces()[1]).toContain('só você por enquanto');
  net.role = null;
  passTime(0);
  expect($('h2Turma')?.hidden).toBe(true);
});

test('at most two notices are shown for some seconds, and a player in bed does not see how many others sleep', () => {
  const beto = newPeer(2, 'Beto');
  for (const text of ['um', 'dois', 'três']) netAvisoTurma(beto, text);
  sleepState.counts = [1, 2];
  passTime(0);
  expect([shownNotices(), textOf('tmSono')]).toEqual([
    ['dois', 'três'],
    '1/2 na cama deite para a noite passar',
  ]);
  sleepState.inBed = true;
  passTime(6000);
  expect([shownNotices(), $('tmSono'), toasts]).toEqual([[], null, []]);
  H2.on = false;
  netAvisoTurma(beto, 'Beto entrou na fazenda!');
  H2.on = true;
  expect(toasts).toEqual(['Beto entrou na fazenda!']);
});

test('a notice tells what a friend has sold, and adds up further sales of the same item', () => {
  const logSale = (nick: string, soldText: string, coins = 12, reason = 'vendas') =>
    cashLog.push([3, 9, nick, reason, coins, soldText]);
  logSale('Beto', '9 milho');
  net.role = null;
  passTime(0);
  net.role = 'guest';
  passTime(0);
  expect(shownNotices()).toEqual([]); // this sale was made before the player joined
  logSale('Beto', '1 leite de cabra');
  passTime(0);
  expect(shownNotices()).toEqual(['Beto vendeu 1 leite de cabra +12']);
  logSale('Beto', '1 leite de cabra'); // an identical row of the ledger
  logSale('Ana', '5 milho');
  logSale('Beto', 'Galinheiro', -300, 'obras');
  passTime(2000);
  expect(shownNotices()).toEqual(['Beto vendeu 2 leites de cabra +24']);
  // a guest receives the whole ledger again
  cashLog.splice(0, cashLog.length, ...cashLog.map((row) => [...row] as typeof row));
  passTime(4000);
  expect(shownNotices()).toEqual([]);
  logSale('Beto', '1 leite de cabra');
  logSale('Beto', 'toda a comida', 1500);
  passTime(0);
  expect(shownNotices()).toEqual([
    'Beto vendeu 1 leite de cabra +12',
    'Beto vendeu toda a comida +1.500',
  ]);
  for (let saleNumber = 0; saleNumber < 20; saleNumber++) logSale('Beto', '1 ovo'); // guests sell items one by one
  passTime(0);
  expect(shownNotices()[1]).toBe('Beto vendeu 20 ovos +240');
  const savedLedger = [...cashLog];
  logSale('Beto', '5 milho');
  cashLog.shift(); // the ledger drops its oldest rows
  passTime(0);
  passTime(6000);
  // the host's device has failed: the new host continues with a slightly older state of the farm
  cashLog.splice(0, cashLog.length, ...savedLedger);
  passTime(0);
  expect(shownNotices()).toEqual([]);
});

test("the panel changes each friend's volume, and leaving the room takes two clicks", () => {
  const leaveRoom = vi.fn();
  const restoreNetLeave = netLeave.replace(leaveRoom);
  turmaAbre();
  expect(textOf('turmaPanelTitle')).toBe('<i>Sítio</i>');
  const slider = document.querySelector<HTMLInputElement>('#tmLista input');
  if (slider) slider.value = '150';
  slider?.dispatchEvent(new Event('input'));
  expect([volumeChosenFor(2), volumeChosenFor(3)]).toEqual([1.5, 1]);
  expect(localStorage.getItem('trv-vol-turma')).toBe('{"2":1.5}');

  $('netLeave')?.click();
  expect(textOf('netLeave')).toBe('Sair mesmo?');
  vi.advanceTimersByTime(3100);
  $('netLeave')?.click();
  closePanels();
  turmaAbre(); // opening the panel again resets the confirmation
  $('netLeave')?.click();
  expect(leaveRoom).not.toHaveBeenCalled();
  $('netLeave')?.click();
  expect(leaveRoom).toHaveBeenCalledOnce();
  restoreNetLeave();
});

test("a room's owner can block a player with two clicks, a guest can't", async () => {
  const fetchSpy = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('{}'));
  const findBlockButton = () => document.querySelector<HTMLButtonElement>('.tm-block');
  turmaAbre();
  expect(findBlockButton()).toBeNull();
  closePanels();
  acctSet({ token: 'a', user: { id: 2, nick: 'Beto' } });
  addPeer(3, 'Caio');
  turmaAbre();
  findBlockButton()?.click();
  await vi.advanceTimersByTimeAsync(3100);
  findBlockButton()?.click(); // too late: the button asks for confirmation again
  expect(fetchSpy).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(0);
  expect(findBlockButton()?.textContent).toBe('Certeza?');
  findBlockButton()?.click();
  await vi.advanceTimersByTimeAsync(0);
  expect(String(fetchSpy.mock.calls[0]?.[0])).toMatch(/\/chat\/bloquear\/2$/);
  acctSet(null);
  fetchSpy.mockRestore();
});
