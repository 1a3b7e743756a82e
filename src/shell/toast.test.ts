import { html } from 'lit-html';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { news } from '../farm/news';
import { closePanels, toast } from '../farm/page';
import { board } from './board';
import { touch } from './controls/touch';
import { makePanel } from './panels';
import { placeToast } from './toast';

const pill = $('toast') as HTMLElement;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  game.state = 'playing';
});
afterEach(() => {
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  touch.on = false;
});

test('a line stands with who speaks over the farm, and before an open window or the start screen', () => {
  const place = (state: typeof game.state) => {
    game.state = state;
    placeToast();
    return pill.parentElement?.id;
  };
  toast('Colhido');
  expect([place('playing'), place('panel'), place('menu')]).toEqual(['saysLow', '', '']);
  touch.on = true;
  expect(place('playing')).toBe('saysTop');
});

test('on a phone it leaves free what turns the pages of an open window', () => {
  touch.on = true;
  const cards = Array.from({ length: 99 }, () => html`<i style="height:60px">x</i>`);
  const draw = () => board({ id: 'toastCards', cards, grid: [4, 2], side: html`x` });
  makePanel({ id: 'toastPanel', title: 'x', wide: true, draw }).open();
  toast('Você vendeu 12 cenouras por 240 moedas.');
  for (const moving of document.getAnimations()) moving.finish();
  const foot = document.querySelector('#toastPanel .page-line') as Element;
  const { top, height } = foot.getBoundingClientRect();
  expect(height).toBeGreaterThan(0);
  expect(pill.getBoundingClientRect().bottom).toBeLessThanOrEqual(top);
  closePanels();
});

test('what the player asked for is answered at once; news let the line before be read', () => {
  const seen = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return pill.hidden ? '' : pill.textContent;
  };
  toast('a');
  toast('b');
  news('c');
  news('d');
  expect([seen(0), seen(2500), seen(200), seen(1000), seen(400), seen(2700)]).toEqual([
    'b',
    'b',
    'c',
    'c',
    'd',
    '',
  ]);

  // what still waits in the evening is no news in the morning
  toast('Boa noite...');
  for (const text of ['x', 'y', 'z']) news(text);
  game.day++;
  news('e');
  expect([seen(2700), seen(1400)]).toEqual(['e', 'e']);
});
