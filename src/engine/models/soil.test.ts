import { afterEach, expect, test } from 'vitest';
import { scene } from '../core/stage';
import { soilBlock, soilWetSet } from './soil';

const createBed = (i: number, j: number) => {
  const position = { i, j, x: i * 1.6, z: j * 1.6 };
  return { ...position, soilMesh: soilBlock(position) };
};

afterEach(() => scene.clear());

test('the position of a bed decides the shape and rotation of its soil', () => {
  const geometries = [createBed(0, 0), createBed(0, 1), createBed(0, 2), createBed(1, 0)].map(
    (tile) => tile.soilMesh.geometry,
  );
  expect(new Set(geometries).size).toBe(4);
  for (const [i, j, variant, turned] of [
    [0, 0, 0, false],
    [0, 1, 1, true],
    [1, 0, 3, true],
    [-1, 0, 3, true],
    [0, 4, 0, true],
  ] as const) {
    const { soilMesh } = createBed(i, j);
    expect(geometries.indexOf(soilMesh.geometry), `${i},${j}`).toBe(variant);
    expect(soilMesh.rotation.y !== 0, `${i},${j}`).toBe(turned);
  }
});

test('a soil block slopes down to the ground on all sides', () => {
  const vertices = createBed(1, 0).soilMesh.geometry.getAttribute('position');
  let highest = 0;
  for (let vertex = 0; vertex < vertices.count; vertex++) {
    const border =
      Math.max(Math.abs(vertices.getX(vertex)), Math.abs(vertices.getZ(vertex))) > 0.7299;
    if (border) expect(vertices.getY(vertex)).toBe(0);
    expect(vertices.getY(vertex)).toBeGreaterThanOrEqual(0);
    highest = Math.max(highest, vertices.getY(vertex));
  }
  expect(highest).toBeGreaterThan(0.1);
});

test('watering darkens only one bed, and wet beds of the same variant share a geometry', () => {
  const firstBed = createBed(0, 0);
  const secondBed = createBed(0, 4);
  const dryGeometry = firstBed.soilMesh.geometry;
  const vertexBrightness = () => firstBed.soilMesh.geometry.getAttribute('color').getX(40);
  const dryBrightness = vertexBrightness();
  soilWetSet(firstBed, true);
  expect(vertexBrightness()).toBeLessThan(dryBrightness * 0.7);
  expect(secondBed.soilMesh.geometry).toBe(dryGeometry);
  soilWetSet(secondBed, true);
  expect(secondBed.soilMesh.geometry).toBe(firstBed.soilMesh.geometry);
  soilWetSet(firstBed, false);
  expect(firstBed.soilMesh.geometry).toBe(dryGeometry);
  soilWetSet({ i: 0, j: 0, x: 0, z: 0 }, true);
});
