import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { FRAME_STEPS } from '../../engine/core/steps';
import { closeAllPanels, closePanels } from '../../farm/page';
import { makePanel } from '../../shell/panels';
import './messages';

let clock = 100;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
const readReports: string[] = [];
const queries: string[] = [];
let letters: object[] = [];
vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
  const [, query] = String(url).split('/mensagens');
  if (method === 'POST') readReports.push(`${body}`);
  else if (query !== undefined) queries.push(query);
  return new Response(JSON.stringify({ mensagens: query !== undefined ? letters : [], ultima: 0 }));
});

/** Lets the game run for some seconds, in which the server also answers. */
async function play(seconds: number) {
  for (let played = 0; played < seconds; played += 0.5) {
    clock += 0.5;
    FRAME_STEPS.mensagens?.(0.5);
    FRAME_STEPS.janelas?.(0.5);
    await new Promise((resolve) => setTimeout(resolve));
  }
}
const shownTitle = () =>
  document.querySelector('#msgJan:not([hidden]) h2')?.textContent?.trim() ?? 'nothing';

beforeEach(() => localStorage.clear());

test('each message is shown once, in order, with its exact text', async () => {
  letters = [
    { id: 1, titulo: ' ', texto: '<b>Oi</b>\n  gente' },
    { id: 'x', texto: 'invalid id' },
    { id: 2, titulo: 'Festa', texto: 'Hoje!' },
  ];
  game.state = 'menu';
  await play(10);
  game.state = 'playing';
  await play(4);
  expect(shownTitle()).toBe('nothing'); // messages wait some seconds
  await play(5);
  expect(shownTitle()).toBe('Mensagem da Tralvina');
  expect(document.querySelector('.msg-text')?.textContent).toBe('<b>Oi</b>\n  gente');
  closePanels();
  expect(shownTitle()).toBe('nothing');
  makePanel({ id: 'tstBag', title: 'x', draw: () => html`x` }).open(); // the next message opens over this panel
  await play(1.5);
  document.querySelector<HTMLElement>('#msgJan')?.click(); // was meant for the panel
  expect(shownTitle()).toBe('Festa');
  await play(1);
  closePanels();
  expect([game.state, readReports]).toEqual(['panel', ['{"id":1}', '{"id":2}']]);
  await play(130); // the server sends the same messages again
  expect(shownTitle()).toBe('nothing');
  // without an account, the request contains the newest known id
  expect([queries[0], queries.at(-1)]).toEqual(['', '?apos=2']);
  closePanels();
  game.state = 'menu';
});

test('a message that a lost connection has closed is shown again', async () => {
  letters = [{ id: 7, titulo: 'Sua vaca', texto: 'Achamos!' }];
  readReports.length = 0;
  game.state = 'playing';
  await play(130);
  expect(shownTitle()).toBe('Sua vaca');
  closeAllPanels();
  expect([shownTitle(), readReports]).toEqual(['nothing', []]);
  await play(130);
  expect(shownTitle()).toBe('Sua vaca');
  closePanels();
  expect(readReports).toEqual(['{"id":7}']);
  game.state = 'menu';
});
