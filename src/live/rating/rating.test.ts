import { expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { closePanels } from '../../farm/page';
import { CALLERS } from '../windows';
import { AVAL } from './rating';

const kept = () => JSON.parse(localStorage.getItem(AVAL.key) ?? '{}');

/** A start of the game on that day of December: whether it may ask. */
function start(day: number): boolean {
  vi.setSystemTime(new Date(2026, 11, day, 12));
  AVAL.open = undefined;
  return !!CALLERS.avaliar?.due(5);
}

test('it asks on a second day, leaves in peace for three, and gives up after three refusals', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  game.state = 'playing';
  expect([start(1), start(2), kept()]).toEqual([false, false, {}]); // a browser is asked nothing
  vi.stubGlobal('__avalTeste', true);
  expect([start(1), start(1)]).toEqual([false, false]);
  const asked: number[] = [];
  for (let day = 2; day < 20; day++) {
    if (!start(day)) continue;
    asked.push(day);
    CALLERS.avaliar?.open();
    expect(CALLERS.avaliar?.due(20)).toBe(false);
    closePanels();
  }
  expect(asked).toEqual([2, 5, 8]);
  expect(kept()).toMatchObject({ v: 3, d: ['2026-12-18', '2026-12-19'] });
  game.state = 'menu';
  vi.useRealTimers();
});
