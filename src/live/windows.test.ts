import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { FRAME_STEPS } from '../engine/core/steps';
import { isMessageAreaFree } from '../engine/page/messages';
import { DAY_LEN } from '../farm/clock';
import { multiplayerRole } from '../farm/deed';
import { slimesAhead } from '../farm/haunts/spawning';
import { calmMode } from '../farm/night';
import { closePanels } from '../farm/page';
import { isPaused, makePanel } from '../shell/panels';
import { AUTO_OPENING_WINDOWS, makeWindow } from './windows';

const panel = makePanel({ id: 'tstPanel', title: 'x', draw: () => html`x` });
const giftWindow = makeWindow({ id: 'tstGift', title: 'x', draw: () => html`x`, pausesGame: true });
const newsWindow = makeWindow({ id: 'tstNews', title: 'x', draw: () => html`x` });

/** Simulated time since the page was loaded, in seconds. */
let clock = 1000;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
const passTime = (seconds: number) => {
  for (let passed = 0; passed < seconds; passed += 0.5) {
    clock += 0.5;
    FRAME_STEPS.janelas?.(0.5);
  }
};

beforeEach(() => {
  for (const dialogWindow of [giftWindow, newsWindow]) dialogWindow.close();
  game.state = 'playing';
});

test('the front window closes first, and the game resumes when the last one has closed', () => {
  panel.open();
  giftWindow.open();
  newsWindow.open();
  expect(isPaused()).toBe(true);
  closePanels();
  expect([newsWindow.isOpen(), giftWindow.isOpen(), isPaused()]).toEqual([false, true, true]);
  closePanels();
  expect([giftWindow.isOpen(), isPaused(), game.state]).toEqual([false, false, 'panel']);
  closePanels();
  expect(game.state).toBe('playing');

  giftWindow.open();
  newsWindow.open();
  giftWindow.close(); // a window behind another one closes by itself
  expect([isPaused(), game.state]).toEqual([false, 'panel']);
  newsWindow.close();
  expect(game.state).toBe('playing');
  game.state = 'sleeping';
  expect(giftWindow.open()).toBe(false);
});

test('windows that open by themselves wait for a free screen and for one another', () => {
  let isGiftDue = true;
  AUTO_OPENING_WINDOWS['presente do dia'] = {
    isDue: (secondsPlayed) => isGiftDue && secondsPlayed >= 3,
    open: () => giftWindow.open(),
  };
  AUTO_OPENING_WINDOWS.semana = { isDue: () => true, open: () => newsWindow.open() };
  game.timeOfDay = 100;
  game.state = 'menu';
  passTime(5);
  game.state = 'playing';
  const restoreAreaCheck = isMessageAreaFree.replace(() => false);
  passTime(10);
  expect([giftWindow.isOpen(), newsWindow.isOpen()]).toEqual([false, false]);
  restoreAreaCheck();
  passTime(1);
  expect(giftWindow.isOpen()).toBe(false); // not immediately after another message
  passTime(3);
  expect([giftWindow.isOpen(), newsWindow.isOpen()]).toEqual([true, false]);
  isGiftDue = false;
  giftWindow.close();
  passTime(1);
  expect(newsWindow.isOpen()).toBe(false);
  passTime(3);
  expect(newsWindow.isOpen()).toBe(true);

  newsWindow.close(); // after two windows there is a break
  passTime(80);
  expect(newsWindow.isOpen()).toBe(false);
  game.timeOfDay = DAY_LEN - 10;
  passTime(20);
  expect(newsWindow.isOpen()).toBe(false);
  game.timeOfDay = DAY_LEN;
  const restoreCalmMode = calmMode.replace(() => false);
  const restoreHauntCount = slimesAhead.replace(() => 2);
  passTime(5);
  expect(newsWindow.isOpen()).toBe(false);
  restoreHauntCount();
  const restoreHauntCountAgain = slimesAhead.replace(() => 0);
  const restoreRole = multiplayerRole.replace(() => 'host'); // a window doesn't pause a shared farm
  passTime(5);
  expect(newsWindow.isOpen()).toBe(false);
  restoreRole();
  passTime(1);
  expect(newsWindow.isOpen()).toBe(true);
  restoreCalmMode();
  restoreHauntCountAgain();

  game.state = 'sleeping'; // the other players have gone to bed
  passTime(0.5);
  expect([newsWindow.isOpen(), game.state]).toEqual([false, 'sleeping']);
  for (const name of ['presente do dia', 'semana'] as const) delete AUTO_OPENING_WINDOWS[name];
});

test('no window opens right after daybreak, while the player reads the news', () => {
  AUTO_OPENING_WINDOWS.semana = { isDue: () => true, open: () => newsWindow.open() };
  game.timeOfDay = 100;
  game.state = 'menu';
  passTime(1);
  game.state = 'playing';
  passTime(0.5);
  game.day++;
  passTime(11);
  expect(newsWindow.isOpen()).toBe(false);
  passTime(3);
  expect(newsWindow.isOpen()).toBe(true);
  delete AUTO_OPENING_WINDOWS.semana;
});

test('a window that opened by itself ignores early clicks, and clicks beside it', () => {
  const clickBeside = () => document.querySelector<HTMLElement>('#tstNews')?.click();
  const clickCross = () => document.querySelector<HTMLElement>('#tstNewsClose')?.click();
  delete AUTO_OPENING_WINDOWS['presente do dia'];
  AUTO_OPENING_WINDOWS.semana = {
    isDue: () => !newsWindow.isOpen(),
    open: () => newsWindow.open(),
  };
  while (!newsWindow.isOpen()) passTime(0.5);
  clickCross();
  closePanels();
  clock += 1.5;
  clickBeside();
  expect(newsWindow.isOpen()).toBe(true);
  clickCross();
  expect(newsWindow.isOpen()).toBe(false);
  newsWindow.open(); // this time the player has asked for it
  clickBeside();
  expect(newsWindow.isOpen()).toBe(false);
});
