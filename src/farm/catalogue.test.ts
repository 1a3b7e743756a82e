import { afterEach, expect, test } from 'vitest';
import { owned, SALE } from '../engine/world/land';
import { buildMaxOf, buildMaxTxt, costText, dims, footprint, overlap } from './catalogue';

const setLandCount = (lands: number) => {
  owned.clear();
  for (const key of ['0,0', ...SALE].slice(0, lands)) owned.add(key);
};
afterEach(() => setLandCount(1));

test('the limit for a type of building grows with the land, stays the same, or is undefined', () => {
  const limitsByLand = (type: string) => [1, 2, 3, 4, 5, 6].map((n) => buildMaxOf(type, n));
  expect(limitsByLand('luminaria')).toEqual([3, 5, 7, 9, 11, 13]);
  expect(limitsByLand('cozinha')).toEqual([1, 1, 1, 1, 1, 1]);
  expect(buildMaxOf('galinheiro')).toBeUndefined();
});

test('the message at the limit says how much land the player must buy for more', () => {
  expect(buildMaxTxt('luminaria')).toBe('Compre outro terreno para colocar mais 2');
  expect(buildMaxTxt('cozinha')).toBe('');
  setLandCount(6);
  expect(buildMaxTxt('luminaria')).toBe('');
});

test('a quarter turn swaps width and depth, and buildings that touch do not overlap', () => {
  expect(dims('estabulo', 1)).toEqual({ width: 5.5, depth: 6.5 });
  const henhouse = footprint('galinheiro', 0, 0, 0);
  expect(henhouse).toEqual({ x0: -2.25, x1: 2.25, z0: -2, z1: 2 });
  const neighbour = footprint('galinheiro', 4.5, 0, 2);
  expect(overlap(henhouse, neighbour)).toBe(false);
  expect(overlap(henhouse, neighbour, 0.1)).toBe(true);
});

test('the text of a cost can show how much has been delivered', () => {
  const cost = { madeira: 20, gosma: 15 };
  expect(costText(cost)).toBe('20 madeiras · 15 palhas');
  expect(costText(cost, { madeira: 5 })).toBe('5/20 madeiras · 0/15 palhas');
});
