import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { STEPS } from '../../engine/core/steps';
import { closePanels } from '../../farm/page';
import { makePanel } from '../../shell/panels';
import './messages';

let clock = 100;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
const told: string[] = [];
const asked: string[] = [];
let letters: object[] = [];
vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
  const [, question] = String(url).split('/mensagens');
  if (method === 'POST') told.push(`${body}`);
  else if (question !== undefined) asked.push(question);
  return new Response(
    JSON.stringify({ mensagens: question !== undefined ? letters : [], ultima: 0 }),
  );
});

/** Plays for some seconds; the server answers in between. */
async function play(seconds: number) {
  for (let s = 0; s < seconds; s += 0.5) {
    clock += 0.5;
    STEPS.mensagens?.(0.5);
    STEPS.janelas?.(0.5);
    await new Promise((done) => setTimeout(done));
  }
}
const title = () =>
  document.querySelector('#msgJan:not([hidden]) h2')?.textContent?.trim() ?? 'nothing';

beforeEach(() => localStorage.clear());

test('each message is read once, in its turn, word for word', async () => {
  letters = [
    { id: 1, titulo: ' ', texto: '<b>Oi</b>\n  gente' },
    { id: 'x', texto: 'spoilt' },
    { id: 2, titulo: 'Festa', texto: 'Hoje!' },
  ];
  game.state = 'menu';
  await play(10);
  game.state = 'playing';
  await play(4);
  expect(title()).toBe('nothing'); // not as soon as one comes
  await play(5);
  expect(title()).toBe('Mensagem da Tralvina');
  expect(document.querySelector('.msg-text')?.textContent).toBe('<b>Oi</b>\n  gente');
  closePanels();
  expect(title()).toBe('nothing');
  makePanel({ id: 'tstBag', title: 'x', draw: () => html`x` }).open(); // the next one lies over it
  await play(1.5);
  expect(title()).toBe('Festa');
  closePanels();
  expect([game.state, told]).toEqual(['panel', ['{"id":1}', '{"id":2}']]);
  await play(130); // the server still has them
  expect(title()).toBe('nothing');
  // without an account, the device says what it knows
  expect([asked[0], asked.at(-1)]).toEqual(['', '?apos=2']);
  game.state = 'menu';
});
