import { afterEach, expect, test, vi } from 'vitest';
import type { Person } from '../wire';
import { removePerson, splitPages } from './list';
import { chQuando, mwHora, mwQuando } from './words';

afterEach(() => void vi.useRealTimers());

test('somebody’s last day is told in words', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 14, 30) });
  const told = (days: number, h: number, m = 0) =>
    mwQuando(new Date(2026, 2, 10 - days, h, m).getTime(), 'jogou');
  expect(mwQuando()).toBe('');
  expect(told(-1, 3)).toBe('jogou hoje'); // his clock goes fast
  expect(told(0, 0)).toBe('jogou hoje');
  expect(told(1, 23, 59)).toBe('jogou ontem');
  expect(told(1, 0)).toBe('jogou ontem');
  expect(told(3, 12)).toBe('há 3 dias');
  expect(told(59, 12)).toBe('há 59 dias');
  expect(told(60, 12)).toBe('faz tempo');
  expect(mwHora(new Date(2026, 2, 10, 9, 5).getTime())).toBe('09:05');
  expect(chQuando(Date.now() - 61_000)).toBe('1 min');
  expect(chQuando(new Date(2026, 2, 9, 23).getTime())).toBe('09/03');
});

test('who leaves a list takes a title along that stands over nobody then', () => {
  const row = (id: number) => ({ p: { id } as Person, html: () => null as never });
  const all = [{ sec: 'Pedidos' }, row(1), { sec: 'Amigos' }, row(2), row(3)];
  expect(removePerson(all, row(1).p)).toEqual(all.slice(2));
  expect(removePerson(all.slice(0, 2), row(1).p)).toEqual([]);
  expect(removePerson(all, row(3).p)).toEqual(all.slice(0, 4));
});

test('lists are cut where the window ends, and no title stands alone', () => {
  const people = (n: number) =>
    Array.from({ length: n }, () => ({ p: {} as Person, html: () => null as never }));
  const sizes = (requests: number, friends: number, height: number) =>
    splitPages(
      [{ sec: 'Pedidos' }, ...people(requests), { sec: 'Amigos' }, ...people(friends)],
      height,
    ).map((page) => page.filter((item) => 'p' in item).length);
  expect(sizes(2, 6, 400)).toEqual([6, 2]);
  expect(sizes(2, 14, 400)).toEqual([6, 7, 3]);
  // with no room for a friend under it, their title goes with them
  const pages = splitPages(
    [{ sec: 'Pedidos' }, ...people(2), { sec: 'Amigos' }, ...people(1)],
    190,
  );
  expect(pages.map((page) => page.length)).toEqual([3, 2]);
  // the lowest window holds two, and an empty list is one page
  expect(splitPages(people(5), 0).map((page) => page.length)).toEqual([2, 2, 1]);
  expect(splitPages([], 300)).toEqual([[]]);
});
