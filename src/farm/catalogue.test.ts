import { afterEach, expect, test } from 'vitest';
import { owned, SALE } from '../engine/world/land';
import { buildMaxOf, buildMaxTxt, costText, dims, footprint, overlap } from './catalogue';

const own = (lands: number) => {
  owned.clear();
  for (const key of ['0,0', ...SALE].slice(0, lands)) owned.add(key);
};
afterEach(() => own(1));

test('limits grow with the land, or stand, or are none', () => {
  const limits = (type: string) => [1, 2, 3, 4, 5, 6].map((n) => buildMaxOf(type, n));
  expect(limits('luminaria')).toEqual([3, 5, 7, 9, 11, 13]);
  expect(limits('cozinha')).toEqual([1, 1, 1, 1, 1, 1]);
  expect(buildMaxOf('galinheiro')).toBeUndefined();
});

test('the refusal tells how much land the next one takes', () => {
  expect(buildMaxTxt('luminaria')).toBe('Compre outro terreno para colocar mais 2');
  expect(buildMaxTxt('cozinha')).toBe('');
  own(6);
  expect(buildMaxTxt('luminaria')).toBe('');
});

test('a quarter turn swaps width and depth, and touching is not overlapping', () => {
  expect(dims('estabulo', 1)).toEqual({ w: 5.5, d: 6.5 });
  const a = footprint('galinheiro', 0, 0, 0);
  expect(a).toEqual({ x0: -2.25, x1: 2.25, z0: -2, z1: 2 });
  const beside = footprint('galinheiro', 4.5, 0, 2);
  expect(overlap(a, beside)).toBe(false);
  expect(overlap(a, beside, 0.1)).toBe(true);
});

test('a cost says what is missing', () => {
  const cost = { madeira: 20, gosma: 15 };
  expect(costText(cost)).toBe('20 madeiras · 15 palhas');
  expect(costText(cost, { madeira: 5 })).toBe('5/20 madeiras · 0/15 palhas');
});
