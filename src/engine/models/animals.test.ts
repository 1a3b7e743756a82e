/*
 * Checks the built animals and the rounded box by measuring their geometry, without drawing
 * anything. The first test compares leg positions, the link between head and neck, and differences
 * between buck and doe. The second goes through the box's vertices one by one.
 */
import { Box3, type Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { roundedBox } from './animal-parts';
import { buildCow } from './cow';
import { buildDeer } from './deer';
import { buildChicken } from './hen';

const roundedPosition = (part: Object3D) => part.position.toArray().map((n) => +n.toFixed(3));

test('animals have the legs and necks that walking and grazing turn', () => {
  const cow = buildCow();
  const buck = buildDeer(true);
  const doe = buildDeer(false);
  // walking moves the legs in pairs, so their order matters: front left, front right, back left, back right
  for (const { legs } of [cow, buck, buildChicken()]) {
    const [x = 0, y = 0, z = 0] = roundedPosition(legs[0] as Object3D);
    const expectedPositions = [
      [x, y, z],
      [-x, y, z],
      [x, y, -z],
      [-x, y, -z],
    ];
    expect(x).toBeGreaterThan(0);
    // The slice lets a model with fewer than four legs pass, as long as its legs follow the same
    // order from the front left.
    expect(legs.map(roundedPosition)).toEqual(expectedPositions.slice(0, legs.length));
  }
  expect(buck.head.parent).toBe(buck.neck);
  expect(buck.furMaterials[0]).not.toBe(doe.furMaterials[0]);
  // The bounding box takes in all descendants, so antlers or ears count toward the height.
  const heightOf = (model: Object3D) => new Box3().setFromObject(model).max.y;
  expect(heightOf(buck.root) - heightOf(doe.root)).toBeGreaterThan(0.2);
});

test('a rounded box keeps its measures, also when a side is all curve', () => {
  // The radius is half of the 0.4 side, so no flat strip is left on that side.
  const box = roundedBox(0.4, 1, 0.6, 0.2);
  box.computeBoundingBox();
  const size = box.boundingBox?.getSize(new Vector3()).toArray() ?? [];
  for (const [i, side] of [0.4, 1, 0.6].entries()) expect(size[i]).toBeCloseTo(side, 5);
  const points = box.getAttribute('position');
  const normals = box.getAttribute('normal');
  const point = new Vector3();
  const normal = new Vector3();
  for (let i = 0; i < points.count; i++) {
    point.fromBufferAttribute(points, i);
    normal.fromBufferAttribute(normals, i);
    expect(normal.length()).toBeCloseTo(1, 5);
    // The box is convex and centred on the origin, so a normal that points outward has a positive
    // dot product with its vertex.
    expect(point.dot(normal)).toBeGreaterThan(0);
  }
});
