import { expect, test } from 'vitest';
import { versionAfter } from '../../tools/version.mjs';

test('a version’s number rises with each change of the page, wherever it is built', () => {
  const at = (time: string) => Date.parse(`2027-03-01T${time}Z`);
  const first = versionAfter(undefined, 'a', at('10:00')); // a copy in which nothing was built before
  expect(first.build).toBeGreaterThan(98);
  expect(versionAfter(first, 'a', at('12:00'))).toEqual(first);
  const hasty = versionAfter(first, 'b', at('10:00'));
  const behind = versionAfter(hasty, 'c', at('07:00')); // that machine's clock was set back
  const elsewhere = versionAfter(undefined, 'd', at('10:09'));
  const builds = [first, hasty, behind, elsewhere].map(({ build }) => build);
  expect(builds).toEqual([...new Set(builds)].sort((a, b) => a - b));
  // and with a clock that knows nothing
  expect(versionAfter(undefined, 'a', 0).build).toBe(99);
});
