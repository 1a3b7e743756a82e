import { afterEach, expect, test, vi } from 'vitest';
import type { Person } from '../wire';
import { removePerson, splitPages } from './list';
import { chQuando, mwHora, mwQuando } from './times';

afterEach(() => void vi.useRealTimers());

test("the time since a player's last game is described in words", () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 14, 30) });
  const lastPlayedText = (days: number, hours: number, minutes = 0) =>
    mwQuando(new Date(2026, 2, 10 - days, hours, minutes).getTime(), 'jogou');
  expect(mwQuando()).toBe('');
  expect(lastPlayedText(-1, 3)).toBe('jogou hoje'); // the other player's clock is fast
  expect(lastPlayedText(0, 0)).toBe('jogou hoje');
  expect(lastPlayedText(1, 23, 59)).toBe('jogou ontem');
  expect(lastPlayedText(1, 0)).toBe('jogou ontem');
  expect(lastPlayedText(3, 12)).toBe('há 3 dias');
  expect(lastPlayedText(59, 12)).toBe('há 59 dias');
  expect(lastPlayedText(60, 12)).toBe('faz tempo');
  expect(mwHora(new Date(2026, 2, 10, 9, 5).getTime())).toBe('09:05');
  expect(chQuando(Date.now() - 61_000)).toBe('1 min');
  expect(chQuando(new Date(2026, 2, 9, 23).getTime())).toBe('09/03');
});

test('removing the last person of a section also removes its title', () => {
  const personRow = (id: number) => ({ p: { id } as Person, html: () => null as never });
  const rows = [{ sec: 'Pedidos' }, personRow(1), { sec: 'Amigos' }, personRow(2), personRow(3)];
  expect(removePerson(rows, personRow(1).p)).toEqual(rows.slice(2));
  expect(removePerson(rows.slice(0, 2), personRow(1).p)).toEqual([]);
  expect(removePerson(rows, personRow(3).p)).toEqual(rows.slice(0, 4));
});

test('lists are split into pages that fit the window, and no page ends with a title', () => {
  const personRows = (count: number) =>
    Array.from({ length: count }, () => ({ p: {} as Person, html: () => null as never }));
  const peoplePerPage = (requests: number, friends: number, height: number) =>
    splitPages(
      [{ sec: 'Pedidos' }, ...personRows(requests), { sec: 'Amigos' }, ...personRows(friends)],
      height,
    ).map((page) => page.filter((item) => 'p' in item).length);
  expect(peoplePerPage(2, 6, 400)).toEqual([6, 2]);
  expect(peoplePerPage(2, 14, 400)).toEqual([6, 7, 3]);
  // without room for a friend below it, the title "Amigos" moves to the next page
  const pages = splitPages(
    [{ sec: 'Pedidos' }, ...personRows(2), { sec: 'Amigos' }, ...personRows(1)],
    190,
  );
  expect(pages.map((page) => page.length)).toEqual([3, 2]);
  // the smallest window shows two rows, and an empty list has one page
  expect(splitPages(personRows(5), 0).map((page) => page.length)).toEqual([2, 2, 1]);
  expect(splitPages([], 300)).toEqual([[]]);
});
