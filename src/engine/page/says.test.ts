import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../core/game';
import { $ } from '../core/page';
import { banner } from '../effects/banner';
import { hideMessage, isAreaFree, placeBox, showMessage } from './says';

const made: HTMLElement[] = [];
const box = (
  id: string,
  ...[place, name]: Parameters<typeof placeBox> extends [unknown, ...infer R] ? R : never
) => {
  const element = document.createElement('div');
  element.id = id;
  element.textContent = id;
  element.hidden = true;
  placeBox(element, place, name);
  made.push(element);
  return element;
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
});
afterEach(() => {
  vi.advanceTimersByTime(10_000);
  for (const element of made.splice(0)) {
    hideMessage(element);
    element.remove();
  }
  vi.useRealTimers();
});

test('whoever comes first, they stand in the order of the table, and who is silent takes no room', () => {
  const toast = box('toastX', 'saysTop', 'toast');
  const boss = box('boss', 'saysTop', 'bossbar');
  const alarm = box('alarm', 'saysTop', 'alertaPill');
  showMessage(toast);
  const alone = toast.getBoundingClientRect().top;
  showMessage(alarm);
  showMessage(boss);
  const rows = [boss, alarm, toast].map((e) => e.getBoundingClientRect());
  rows.forEach((row, i) => void expect(row.top).toBeGreaterThanOrEqual(rows[i - 1]?.bottom ?? 0));
  hideMessage(alarm);
  hideMessage(boss);
  expect(toast.getBoundingClientRect().top).toBe(alone);
});

test('who can wait waits for who speaks in his place, not for short lines, and for an open window', () => {
  const free = () => [isAreaFree('saysTop'), isAreaFree('saysLow'), isAreaFree('screen')];
  const seal = box('seal', 'saysTop', 'nivelUp');
  showMessage(seal, 2);
  expect([...free(), isAreaFree('saysTop', seal)]).toEqual([false, true, false, true]);
  vi.advanceTimersByTime(2001);
  expect(free()).toEqual([true, true, true]);
  showMessage(box('alertaPill', 'saysTop', 'alertaPill'));
  expect(free()).toEqual([true, true, true]);
  expect(isAreaFree('saysTop', box('cdAviso', 'saysTop', 'cdAviso'))).toBe(false);
  game.state = 'panel';
  expect(free()).toEqual([false, false, false]);
});

test('a title waits behind an open window; of several only the last comes, and the rest steps back', async () => {
  /** As the style sheet has it, once the page has noticed. */
  const stepsBack = async () => {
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
  expect(await stepsBack()).toBe(true);
  vi.advanceTimersByTime(2700);
  expect([$('banner')?.hidden, await stepsBack()]).toEqual([true, false]);
});
