import { expect, test, vi } from 'vitest';
import { rateLimit } from './limits';

test('a rate limit gives used attempts back one by one', () => {
  vi.useFakeTimers();
  const { take, minutesToWait } = rateLimit(8, 600);
  const countAllowedAttempts = () =>
    Array.from({ length: 20 }, () => take('a')).filter(Boolean).length;
  expect([countAllowedAttempts(), minutesToWait('a')]).toEqual([8, 2]);
  vi.advanceTimersByTime(76_000);
  expect([countAllowedAttempts(), take('b')]).toEqual([1, true]);
  vi.advanceTimersByTime(601_000);
  expect(countAllowedAttempts()).toBe(8);
  vi.useRealTimers();
});
