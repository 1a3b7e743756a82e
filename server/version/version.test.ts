import { expect, test } from 'vitest';
import { nextVersion } from '../../tools/version.mjs';

test('each change of the page gets a higher build number, on every machine', () => {
  const toTimestamp = (time: string) => Date.parse(`2027-03-01T${time}Z`);
  const firstVersion = nextVersion(undefined, 'a', toTimestamp('10:00')); // the first build on a machine
  expect(firstVersion.build).toBeGreaterThan(98);
  expect(nextVersion(firstVersion, 'a', toTimestamp('12:00'))).toEqual(firstVersion);
  const versionOfSameMoment = nextVersion(firstVersion, 'b', toTimestamp('10:00'));
  const versionOfWrongClock = nextVersion(versionOfSameMoment, 'c', toTimestamp('07:00')); // the machine's clock was set back
  const versionOfOtherMachine = nextVersion(undefined, 'd', toTimestamp('10:09'));
  const buildNumbers = [
    firstVersion,
    versionOfSameMoment,
    versionOfWrongClock,
    versionOfOtherMachine,
  ].map(({ build }) => build);
  expect(buildNumbers).toEqual([...new Set(buildNumbers)].sort((a, b) => a - b));
  // a machine whose clock isn't set gets the lowest number
  expect(nextVersion(undefined, 'a', 0).build).toBe(99);
});
