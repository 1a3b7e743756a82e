import { expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { closePanels } from '../../farm/page';
import { AUTO_OPENING_WINDOWS } from '../windows';
import { AVAL } from './rating';

const savedRecord = () => JSON.parse(localStorage.getItem(AVAL.storageKey) ?? '{}');

/** Starts the game on that day of December. Returns whether it may ask for a rating. */
function canAskOnDay(day: number): boolean {
  vi.setSystemTime(new Date(2026, 11, day, 12));
  AVAL.canAskNow = undefined;
  return !!AUTO_OPENING_WINDOWS.avaliar?.isDue(5);
}

test('the game asks for a rating from the second day on, every three days, until the third refusal', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  game.state = 'playing';
  expect([canAskOnDay(1), canAskOnDay(2), savedRecord()]).toEqual([false, false, {}]); // never in a browser
  vi.stubGlobal('__avalTeste', true);
  expect([canAskOnDay(1), canAskOnDay(1)]).toEqual([false, false]);
  const askedDays: number[] = [];
  for (let day = 2; day < 20; day++) {
    if (!canAskOnDay(day)) continue;
    askedDays.push(day);
    AUTO_OPENING_WINDOWS.avaliar?.open();
    expect(AUTO_OPENING_WINDOWS.avaliar?.isDue(20)).toBe(false);
    closePanels();
  }
  expect(askedDays).toEqual([2, 5, 8]);
  expect(savedRecord()).toMatchObject({ v: 3, d: ['2026-12-18', '2026-12-19'] });
  game.state = 'menu';
  vi.useRealTimers();
});
