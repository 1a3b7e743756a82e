import { expect, test } from 'vitest';
import './levels';
import { ores } from './veins';

test('x', () => {
  const by: Record<string, number> = {};
  for (const o of ores) by[o.a] = (by[o.a] ?? 0) + 1;
  expect(by).toEqual({ 0: 20, 1: 49, 2: 73, 3: 83, 8: 73, 9: 81, 10: 98 });
});
