import { expect, test, vi } from 'vitest';
import { runInTurn, sortByTurns } from './expensive-tasks';
import { householdOf, networksOf } from './http';

test('networks take turns, and so do the smaller networks within them', () => {
  for (const [waitingNetworks, expectedOrder] of [
    ['a a a b', 'a b a a'],
    ['a/1 a/2 a/2 a/3 b c/1', 'a/1 b c/1 a/2 a/3 a/2'],
    ['a/1/1 a/1/2 a/1/3 a/2/1 b', 'a/1/1 b a/2/1 a/1/2 a/1/3'],
  ] as const) {
    const tasks = waitingNetworks
      .split(' ')
      .map((networkPath) => ({ networkPath, networks: networkPath.split('/') }));
    expect(
      sortByTurns(tasks)
        .map(({ networkPath }) => networkPath)
        .join(' '),
    ).toBe(expectedOrder);
  }
  expect(networksOf('2001:db8:0:12ab::/64')).toEqual([
    '2001:db8:0',
    '2001:db8:0:18',
    '2001:db8:0:12ab::/64',
  ]);
  const households = ['2001:db8:0:12ab::/64', '2001:db8:0:12ff::/64', '10.0.0.7'].map(householdOf);
  expect(households).toEqual(['2001:db8:0:18', '2001:db8:0:18', '10.0.0.7']);
});

test('if 200 clients come at once, each is refused at most once, and the server is never idle', async () => {
  vi.useFakeTimers();
  const WORK_DURATION = 250;
  const client = { address: '10.0.0.70', hasDisconnected: () => false };
  const runWork = () => new Promise((resolve) => setTimeout(resolve, WORK_DURATION));
  let maxRetries = 0;
  const signInPupil = async () => {
    for (let retryCount = 0; ; retryCount++) {
      maxRetries = Math.max(maxRetries, retryCount);
      const { wait } = await runInTurn(client, runWork).then(
        () => ({ wait: 0 }),
        ({ pageFields }) => pageFields,
      );
      if (!wait) return;
      await new Promise((resolve) => setTimeout(resolve, wait * 1000)); // as the page does
    }
  };
  const startTime = Date.now();
  const durationPromise = Promise.all(Array.from({ length: 200 }, signInPupil)).then(
    () => Date.now() - startTime,
  );
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect(maxRetries).toBe(1);
  expect(await durationPromise).toBeLessThan(1.2 * 100 * WORK_DURATION); // two tasks run at a time
});
