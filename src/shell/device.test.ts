import * as v from 'valibot';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { SAVE_KEY } from '../farm/saved';
import {
  isStorageForbidden,
  passMemoryOn,
  readText,
  removeText,
  storedValue,
  writeText,
} from './device';
import { readCurrentFarm, storeFarm } from './save-file';

beforeEach(() => localStorage.clear());
afterEach(() => void vi.restoreAllMocks());

const refuse = (): never => {
  throw new DOMException('no', 'SecurityError');
};

describe('where the browser forbids storage', () => {
  test.each([
    ['it throws', () => vi.spyOn(window, 'localStorage', 'get').mockImplementation(refuse)],
    [
      'it is missing',
      () => vi.spyOn(window, 'localStorage', 'get').mockReturnValue(null as unknown as Storage),
    ],
    [
      'each use of it throws',
      () => {
        for (const use of ['getItem', 'setItem', 'removeItem'] as const) {
          vi.spyOn(Storage.prototype, use).mockImplementation(refuse);
        }
      },
    ],
  ])('%s: everything lasts as long as the page', (_how, forbid) => {
    forbid();
    expect([isStorageForbidden(), readText('a'), writeText('a', '1')]).toEqual([true, null, true]);
    expect(readText('a')).toBe('1');
    removeText('a');
    expect(readText('a')).toBeNull();

    expect(storeFarm(SAVE_KEY, { day: 4 })).toBe('kept');
    expect(readCurrentFarm().farm).toMatchObject({ day: 4 });
    removeText(SAVE_KEY);
  });

  test('the page that opens in its place has it all, once', async () => {
    vi.spyOn(window, 'localStorage', 'get').mockImplementation(refuse);
    writeText('a', '1');
    passMemoryOn();
    removeText('a');
    const pages = [];
    for (const n of [1, 2]) pages.push(await import(/* @vite-ignore */ `./device.ts?page=${n}`));
    expect(pages.map(({ readText }) => readText('a'))).toEqual(['1', null]);
  });
});

test('a full device says so, and keeps what it has', () => {
  writeText('a', '1');
  const much = 'x'.repeat(6_000_000); // browsers give a page some five million letters
  expect([writeText('a', much), readText('a'), isStorageForbidden()]).toEqual([false, '1', false]);
});

describe('what is remembered', () => {
  const pets = storedValue('pets', v.array(v.string()), ['Rex']);

  test.each([[null], [''], ['{'], ['null'], ['"Bob"'], ['[1]']])(
    '%s is read as at first',
    (text) => {
      if (text !== null) writeText('pets', text);
      pets.read().push('changed');
      expect(pets.read()).toEqual(['Rex']);
    },
  );

  test('is read as it was kept, until it is forgotten; what finds no room is not kept', () => {
    expect([pets.keep(['Bob']), readText('pets')]).toEqual([true, '["Bob"]']);
    expect([pets.keep(['x'.repeat(6_000_000)]), pets.read()]).toEqual([false, ['Bob']]);
    pets.forget();
    expect([pets.read(), readText('pets')]).toEqual([['Rex'], null]);
  });
});
