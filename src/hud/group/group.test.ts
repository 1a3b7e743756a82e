import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { closePanels, toast } from '../../farm/page';
import { acctSet } from '../../online/account/state';
import { net, netAvisoTurma, newPeer } from '../../online/net';
import { netLeave } from '../../online/room/playing';
import { cashLog } from '../../online/together/ledger';
import { beds } from '../../online/together/sleeping';
import { chosenVolume } from '../../online/voice/voice';
import { H2 } from '../../shell/layout';
import { turmaAbre } from './panel';
import { turmaDesenha } from './strip';

const said: string[] = [];
toast.replace((text) => void said.push(text));
const room = { id: '7', name: '<i>Sítio</i>', owner: 'Beto', ownerId: 2, alwaysOn: false, max: 4 };

const text = (id: string) => $(id)?.textContent?.replace(/\s+/g, ' ').trim();
const told = () =>
  [...document.querySelectorAll('.tm-notice.passing > span:last-child')].map(
    (notice) => notice.textContent,
  );
const pass = (ms: number) => {
  vi.advanceTimersByTime(ms);
  turmaDesenha();
};
const join = (id: number, nick: string) => net.peers.set(id, newPeer(id, nick)).get(id);

beforeEach(() => {
  vi.useFakeTimers();
  said.length = cashLog.length = 0;
  game.state = 'playing';
  set(net, { mode: 'guest', hostId: 2, me: { id: 1, nick: 'Ana' }, room });
  join(2, 'Beto');
  turmaDesenha();
});
afterEach(() => {
  closePanels();
  pass(6000);
  set(net, { mode: null, room: null, me: null });
  net.peers.clear();
  set(beds, { count: null, inBed: false });
  turmaDesenha();
  vi.useRealTimers();
});

test('the strip shows who is there, and room for more while there is some', () => {
  const faces = () => [text('tmRostos')?.replaceAll(' ', ''), $('tmRostos')?.ariaLabel];
  expect(faces()).toEqual(['B+', 'Turma: Beto. Tocar abre o painel da turma']);
  join(3, '<b>');
  join(4, 'Caio');
  pass(0);
  expect(faces()).toEqual(['B<C', 'Turma: Beto, <b>, Caio. Tocar abre o painel da turma']);
  net.peers.clear();
  pass(0);
  expect(faces()[1]).toContain('só você por enquanto');
  net.mode = null;
  pass(0);
  expect($('h2Turma')?.hidden).toBe(true);
});

test('two notices stay, each for a while, and who waits in bed is not counted', () => {
  const beto = newPeer(2, 'Beto');
  for (const line of ['um', 'dois', 'três']) netAvisoTurma(beto, line);
  beds.count = [1, 2];
  pass(0);
  expect([told(), text('tmSono')]).toEqual([
    ['dois', 'três'],
    '1/2 na cama deite para a noite passar',
  ]);
  beds.inBed = true;
  pass(6000);
  expect([told(), $('tmSono'), said]).toEqual([[], null, []]);
  H2.on = false;
  netAvisoTurma(beto, 'Beto entrou na fazenda!');
  H2.on = true;
  expect(said).toEqual(['Beto entrou na fazenda!']);
});

test('what friends sell is told, and more of the same goes on in one notice', () => {
  const sale = (nick: string, what: string, coins = 12, why = 'vendas') =>
    cashLog.push([3, 9, nick, why, coins, what]);
  sale('Beto', '9 milho');
  net.mode = null;
  pass(0);
  net.mode = 'guest';
  pass(0);
  expect(told()).toEqual([]); // older than this look
  sale('Beto', '1 leite de cabra');
  pass(0);
  expect(told()).toEqual(['Beto vendeu 1 leite de cabra +12']);
  sale('Beto', '1 leite de cabra'); // the very same line once more
  sale('Ana', '5 milho');
  sale('Beto', 'Galinheiro', -300, 'obras');
  pass(2000);
  expect(told()).toEqual(['Beto vendeu 2 leites de cabra +24']);
  // a guest gets the whole ledger anew
  cashLog.splice(0, cashLog.length, ...cashLog.map((row) => [...row] as typeof row));
  pass(4000);
  expect(told()).toEqual([]);
  sale('Beto', '1 leite de cabra');
  sale('Beto', 'toda a comida', 1500);
  pass(0);
  expect(told()).toEqual(['Beto vendeu 1 leite de cabra +12', 'Beto vendeu toda a comida +1.500']);
  for (let n = 0; n < 20; n++) sale('Beto', '1 ovo'); // a guest sells them one by one
  pass(0);
  expect(told()[1]).toBe('Beto vendeu 20 ovos +240');
  const kept = [...cashLog];
  sale('Beto', '5 milho');
  cashLog.shift(); // no ledger has more than so many lines
  pass(0);
  pass(6000);
  // the host’s device has failed: who goes on has the farm as it was a moment ago
  cashLog.splice(0, cashLog.length, ...kept);
  pass(0);
  expect(told()).toEqual([]);
});

test('the panel sets how loud each friend is, and asks twice before it leaves', () => {
  const left = vi.fn();
  const back = netLeave.replace(left);
  turmaAbre();
  expect(text('turmaPanelTitle')).toBe('<i>Sítio</i>');
  const slider = document.querySelector<HTMLInputElement>('#tmLista input');
  if (slider) slider.value = '150';
  slider?.dispatchEvent(new Event('input'));
  expect([chosenVolume(2), chosenVolume(3)]).toEqual([1.5, 1]);
  expect(localStorage.getItem('trv-vol-turma')).toBe('{"2":1.5}');

  $('netLeave')?.click();
  expect(text('netLeave')).toBe('Sair mesmo?');
  vi.advanceTimersByTime(3100);
  $('netLeave')?.click();
  closePanels();
  turmaAbre(); // the question begins anew
  $('netLeave')?.click();
  expect(left).not.toHaveBeenCalled();
  $('netLeave')?.click();
  expect(left).toHaveBeenCalledOnce();
  back();
});

test('a server’s owner puts somebody out with two presses, a guest nobody', async () => {
  const asked = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('{}'));
  const out = () => document.querySelector<HTMLButtonElement>('.tm-block');
  turmaAbre();
  expect(out()).toBeNull();
  closePanels();
  acctSet({ token: 'a', user: { id: 2, nick: 'Beto' } });
  join(3, 'Caio');
  turmaAbre();
  out()?.click();
  await vi.advanceTimersByTimeAsync(3100);
  out()?.click(); // too late: it asks again
  expect(asked).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(0);
  expect(out()?.textContent).toBe('Certeza?');
  out()?.click();
  await vi.advanceTimersByTimeAsync(0);
  expect(String(asked.mock.calls[0]?.[0])).toMatch(/\/chat\/bloquear\/2$/);
  acctSet(null);
  asked.mockRestore();
});
