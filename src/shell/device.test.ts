import * as v from 'valibot';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { SAVE_KEY } from '../farm/saved';
import {
  isStorageForbidden,
  passMemoryStorageToNextPage,
  readText,
  removeText,
  storedValue,
  writeText,
} from './device';
import { readCurrentFarm, storeFarm } from './save-file';

beforeEach(() => localStorage.clear());
afterEach(() => void vi.restoreAllMocks());

const throwSecurityError = (): never => {
  throw new DOMException('no', 'SecurityError');
};

describe('if the browser forbids storage', () => {
  test.each([
    [
      'localStorage throws',
      () => vi.spyOn(window, 'localStorage', 'get').mockImplementation(throwSecurityError),
    ],
    [
      'localStorage is missing',
      () => vi.spyOn(window, 'localStorage', 'get').mockReturnValue(null as unknown as Storage),
    ],
    [
      'each of its methods throws',
      () => {
        for (const method of ['getItem', 'setItem', 'removeItem'] as const) {
          vi.spyOn(Storage.prototype, method).mockImplementation(throwSecurityError);
        }
      },
    ],
  ])('%s: stored texts last until the page closes', (_case, forbidStorage) => {
    forbidStorage();
    expect([isStorageForbidden(), readText('a'), writeText('a', '1')]).toEqual([true, null, true]);
    expect(readText('a')).toBe('1');
    removeText('a');
    expect(readText('a')).toBeNull();

    expect(storeFarm(SAVE_KEY, { day: 4 })).toBe('kept');
    expect(readCurrentFarm().farm).toMatchObject({ day: 4 });
    removeText(SAVE_KEY);
  });

  test('the next page after a reload gets all texts, but the page after that gets none', async () => {
    vi.spyOn(window, 'localStorage', 'get').mockImplementation(throwSecurityError);
    writeText('a', '1');
    passMemoryStorageToNextPage();
    removeText('a');
    const pages = [];
    for (const pageNumber of [1, 2])
      pages.push(await import(/* @vite-ignore */ `./device.ts?page=${pageNumber}`));
    expect(pages.map(({ readText }) => readText('a'))).toEqual(['1', null]);
  });
});

test('writing to a full storage fails, and keeps the previous text', () => {
  writeText('a', '1');
  const tooLongText = 'x'.repeat(6_000_000); // browsers allow about five million characters
  expect([writeText('a', tooLongText), readText('a'), isStorageForbidden()]).toEqual([
    false,
    '1',
    false,
  ]);
});

describe('a stored value', () => {
  const pets = storedValue('pets', v.array(v.string()), ['Rex']);

  test.each([[null], [''], ['{'], ['null'], ['"Bob"'], ['[1]']])(
    'is read as its initial value if the stored text is %s',
    (text) => {
      if (text !== null) writeText('pets', text);
      pets.read().push('changed');
      expect(pets.read()).toEqual(['Rex']);
    },
  );

  test('is read as it was written, until it is removed; without room, the previous value stays', () => {
    expect([pets.write(['Bob']), readText('pets')]).toEqual([true, '["Bob"]']);
    expect([pets.write(['x'.repeat(6_000_000)]), pets.read()]).toEqual([false, ['Bob']]);
    pets.remove();
    expect([pets.read(), readText('pets')]).toEqual([['Rex'], null]);
  });
});
