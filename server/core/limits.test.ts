import { expect, test, vi } from 'vitest';
import { rateLimit } from './limits';

test('who shares tries that somebody has used up waits for the next one, not for all of them', () => {
  vi.useFakeTimers();
  const { take, wait } = rateLimit(8, 600);
  const taken = () => Array.from({ length: 20 }, () => take('a')).filter(Boolean).length;
  expect([taken(), wait('a')]).toEqual([8, 2]);
  vi.advanceTimersByTime(76_000);
  expect([taken(), take('b')]).toEqual([1, true]);
  vi.advanceTimersByTime(601_000);
  expect(taken()).toBe(8);
  vi.useRealTimers();
});
