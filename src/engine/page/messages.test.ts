import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../core/game';
import { $ } from '../core/page';
import { banner } from '../effects/banner';
import { hideMessage, isMessageAreaFree, placeBox, showMessage } from './messages';

const addedBoxes: HTMLElement[] = [];
const addBox = (
  id: string,
  ...[place, name]: Parameters<typeof placeBox> extends [unknown, ...infer R] ? R : never
) => {
  const element = document.createElement('div');
  element.id = id;
  element.textContent = id;
  element.hidden = true;
  placeBox(element, place, name);
  addedBoxes.push(element);
  return element;
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
});
afterEach(() => {
  vi.advanceTimersByTime(10_000);
  for (const element of addedBoxes.splice(0)) {
    hideMessage(element);
    element.remove();
  }
  vi.useRealTimers();
});

test('messages are shown in the order of the table, and hidden boxes take no space', () => {
  const toast = addBox('toastX', 'saysTop', 'toast');
  const boss = addBox('boss', 'saysTop', 'bossbar');
  const alarm = addBox('alarm', 'saysTop', 'alertaPill');
  showMessage(toast);
  const topWhenAlone = toast.getBoundingClientRect().top;
  showMessage(alarm);
  showMessage(boss);
  const rows = [boss, alarm, toast].map((e) => e.getBoundingClientRect());
  rows.forEach((row, i) => void expect(row.top).toBeGreaterThanOrEqual(rows[i - 1]?.bottom ?? 0));
  hideMessage(alarm);
  hideMessage(boss);
  expect(toast.getBoundingClientRect().top).toBe(topWhenAlone);
});

test('a message waits for others in its area and for open panels, but not for short messages', () => {
  const areAreasFree = () => [
    isMessageAreaFree('saysTop'),
    isMessageAreaFree('saysLow'),
    isMessageAreaFree('screen'),
  ];
  const seal = addBox('seal', 'saysTop', 'nivelUp');
  showMessage(seal, 2);
  expect([...areAreasFree(), isMessageAreaFree('saysTop', seal)]).toEqual([
    false,
    true,
    false,
    true,
  ]);
  vi.advanceTimersByTime(2001);
  expect(areAreasFree()).toEqual([true, true, true]);
  showMessage(addBox('alertaPill', 'saysTop', 'alertaPill'));
  expect(areAreasFree()).toEqual([true, true, true]);
  expect(isMessageAreaFree('saysTop', addBox('cdAviso', 'saysTop', 'cdAviso'))).toBe(false);
  game.state = 'panel';
  expect(areAreasFree()).toEqual([false, false, false]);
});

test('a title waits until the panel closes; of several titles only the last is shown, and the HUD hides other parts', async () => {
  /** True if the HUD has the class that hides other parts while a title is shown. */
  const isHudReduced = async () => {
    await Promise.resolve();
    return $('hud')?.classList.contains('said-title');
  };
  game.state = 'panel';
  banner('Anoiteceu');
  banner('Dia 2');
  vi.advanceTimersByTime(5000);
  expect($('banner')?.hidden).toBe(true);
  game.state = 'playing';
  vi.advanceTimersByTime(400);
  expect([$('banner')?.hidden, $('bTitle')?.textContent]).toEqual([false, 'Dia 2']);
  expect(await isHudReduced()).toBe(true);
  vi.advanceTimersByTime(2700);
  expect([$('banner')?.hidden, await isHudReduced()]).toEqual([true, false]);
});
