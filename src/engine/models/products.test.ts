/*
 * Checks which model `buildIcon` picks: a registered one, the egg, or the bottle for anything
 * else.
 */
import { Group, type Mesh } from 'three';
import { expect, test } from 'vitest';
import { buildIcon, PROD_MODELS } from './products';

test('a product has its own model, or else the egg or the milk bottle', () => {
  const geometriesOf = (kind: string) =>
    buildIcon(kind).children.map((part) => (part as Mesh).geometry);
  const honey = new Group();
  PROD_MODELS.mel = () => honey;
  expect(buildIcon('mel')).toBe(honey);
  delete PROD_MODELS.mel;
  expect(geometriesOf('mel')).toEqual(geometriesOf('leite'));
  // Plain objects inherit `constructor`, so a lookup without `Object.hasOwn` would find a function
  // here.
  expect(geometriesOf('constructor')).toEqual(geometriesOf('leite'));
  expect(geometriesOf('ovo')).not.toEqual(geometriesOf('leite'));
});
