import { afterEach, expect, test } from 'vitest';
import { scene } from '../core/stage';
import { soilBlock, soilWetSet } from './soil';

const bed = (i: number, j: number) => {
  const place = { i, j, x: i * 1.6, z: j * 1.6 };
  return { ...place, soilMesh: soilBlock(place) };
};

afterEach(() => scene.clear());

test('the place of a bed decides its shape and turn', () => {
  const shapes = [bed(0, 0), bed(0, 1), bed(0, 2), bed(1, 0)].map((b) => b.soilMesh.geometry);
  expect(new Set(shapes).size).toBe(4);
  for (const [i, j, variant, turned] of [
    [0, 0, 0, false],
    [0, 1, 1, true],
    [1, 0, 3, true],
    [-1, 0, 3, true],
    [0, 4, 0, true],
  ] as const) {
    const { soilMesh } = bed(i, j);
    expect(shapes.indexOf(soilMesh.geometry), `${i},${j}`).toBe(variant);
    expect(soilMesh.rotation.y !== 0, `${i},${j}`).toBe(turned);
  }
});

test('a block runs out to the ground on all sides', () => {
  const place = bed(1, 0).soilMesh.geometry.getAttribute('position');
  let highest = 0;
  for (let v = 0; v < place.count; v++) {
    const border = Math.max(Math.abs(place.getX(v)), Math.abs(place.getZ(v))) > 0.7299;
    if (border) expect(place.getY(v)).toBe(0);
    expect(place.getY(v)).toBeGreaterThanOrEqual(0);
    highest = Math.max(highest, place.getY(v));
  }
  expect(highest).toBeGreaterThan(0.1);
});

test('water darkens one bed, and wet beds of one kind share a shape', () => {
  const a = bed(0, 0);
  const b = bed(0, 4);
  const dry = a.soilMesh.geometry;
  const shade = () => a.soilMesh.geometry.getAttribute('color').getX(40);
  const before = shade();
  soilWetSet(a, true);
  expect(shade()).toBeLessThan(before * 0.7);
  expect(b.soilMesh.geometry).toBe(dry);
  soilWetSet(b, true);
  expect(b.soilMesh.geometry).toBe(a.soilMesh.geometry);
  soilWetSet(a, false);
  expect(a.soilMesh.geometry).toBe(dry);
  soilWetSet({ i: 0, j: 0, x: 0, z: 0 }, true);
});
