import { Group, type Mesh } from 'three';
import { expect, test } from 'vitest';
import { buildIcon, PROD_MODELS } from './products';

test('a product has its own model, or else the egg or the milk bottle', () => {
  const shapes = (kind: string) => buildIcon(kind).children.map((part) => (part as Mesh).geometry);
  const honey = new Group();
  PROD_MODELS.mel = () => honey;
  expect(buildIcon('mel')).toBe(honey);
  delete PROD_MODELS.mel;
  expect(shapes('mel')).toEqual(shapes('leite'));
  expect(shapes('constructor')).toEqual(shapes('leite'));
  expect(shapes('ovo')).not.toEqual(shapes('leite'));
});
