import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { STEPS } from '../engine/core/steps';
import { isAreaFree } from '../engine/page/says';
import { DAY_LEN } from '../farm/clock';
import { netMode } from '../farm/deed';
import { slimesAhead } from '../farm/haunts/coming';
import { calmMode } from '../farm/night';
import { closePanels } from '../farm/page';
import { isPaused, makePanel } from '../shell/panels';
import { CALLERS, makeWindow } from './windows';

const panel = makePanel({ id: 'tstPanel', title: 'x', draw: () => html`x` });
const gift = makeWindow({ id: 'tstGift', title: 'x', draw: () => html`x`, pauses: true });
const news = makeWindow({ id: 'tstNews', title: 'x', draw: () => html`x` });

/** Seconds of the page's clock. */
let clock = 1000;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
const pass = (seconds: number) => {
  for (let s = 0; s < seconds; s += 0.5) {
    clock += 0.5;
    STEPS.janelas?.(0.5);
  }
};

beforeEach(() => {
  for (const one of [gift, news]) one.close();
  game.state = 'playing';
});

test('the front window closes first, and the world goes on when the last one has gone', () => {
  panel.open();
  gift.open();
  news.open();
  expect(isPaused()).toBe(true);
  closePanels();
  expect([news.isOpen(), gift.isOpen(), isPaused()]).toEqual([false, true, true]);
  closePanels();
  expect([gift.isOpen(), isPaused(), game.state]).toEqual([false, false, 'panel']);
  closePanels();
  expect(game.state).toBe('playing');

  gift.open();
  news.open();
  gift.close(); // it ended by itself, behind the other
  expect([isPaused(), game.state]).toEqual([false, 'panel']);
  news.close();
  expect(game.state).toBe('playing');
  game.state = 'sleeping';
  expect(gift.open()).toBe(false);
});

test('windows that open by themselves wait for a free screen and for one another', () => {
  let wanted = true;
  CALLERS['presente do dia'] = { due: (played) => wanted && played >= 3, open: () => gift.open() };
  CALLERS.semana = { due: () => true, open: () => news.open() };
  game.t = 100;
  game.state = 'menu';
  pass(5);
  game.state = 'playing';
  const talk = isAreaFree.replace(() => false);
  pass(10);
  expect([gift.isOpen(), news.isOpen()]).toEqual([false, false]);
  talk();
  pass(1);
  expect(gift.isOpen()).toBe(false); // not right upon it
  pass(3);
  expect([gift.isOpen(), news.isOpen()]).toEqual([true, false]);
  wanted = false;
  gift.close();
  pass(1);
  expect(news.isOpen()).toBe(false);
  pass(3);
  expect(news.isOpen()).toBe(true);

  news.close(); // two have come: now he plays
  pass(80);
  expect(news.isOpen()).toBe(false);
  game.t = DAY_LEN - 10;
  pass(20);
  expect(news.isOpen()).toBe(false);
  game.t = DAY_LEN;
  const calm = calmMode.replace(() => false);
  const ahead = slimesAhead.replace(() => 2);
  pass(5);
  expect(news.isOpen()).toBe(false);
  ahead();
  const gone = slimesAhead.replace(() => 0);
  const alone = netMode.replace(() => 'host'); // a shared night goes on behind a window
  pass(5);
  expect(news.isOpen()).toBe(false);
  alone();
  pass(1);
  expect(news.isOpen()).toBe(true);
  calm();
  gone();

  game.state = 'sleeping'; // the others on the farm have gone to bed
  pass(0.5);
  expect([news.isOpen(), game.state]).toEqual([false, 'sleeping']);
  for (const name of ['presente do dia', 'semana'] as const) delete CALLERS[name];
});

test("a morning's news is read before a window opens", () => {
  CALLERS.semana = { due: () => true, open: () => news.open() };
  game.t = 100;
  game.state = 'menu';
  pass(1);
  game.state = 'playing';
  pass(0.5);
  game.day++;
  pass(11);
  expect(news.isOpen()).toBe(false);
  pass(3);
  expect(news.isOpen()).toBe(true);
  delete CALLERS.semana;
});

test('what nobody called takes no stray press: neither beside it, nor in its first second', () => {
  const beside = () => document.querySelector<HTMLElement>('#tstNews')?.click();
  const cross = () => document.querySelector<HTMLElement>('#tstNewsClose')?.click();
  delete CALLERS['presente do dia'];
  CALLERS.semana = { due: () => !news.isOpen(), open: () => news.open() };
  while (!news.isOpen()) pass(0.5);
  cross();
  closePanels();
  clock += 1.5;
  beside();
  expect(news.isOpen()).toBe(true);
  cross();
  expect(news.isOpen()).toBe(false);
  news.open(); // this time he has asked for it
  beside();
  expect(news.isOpen()).toBe(false);
});
