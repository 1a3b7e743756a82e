import type { BufferGeometry, LatheGeometry } from 'three';

/**
 * Largest distance in metres between a circle and the polygon that stands for it: a quarter of a pixel on the farm, and
 * invisible in portraits, too.
 */
const SHORT = 0.004;

/** Returns the number of sides that a full circle of radius r needs. */
const sides = (r: number) => Math.max(5, Math.PI / Math.acos(1 - Math.min(0.8, SHORT / r)));

type Measures = Record<string, number>;

/** For each type of round geometry: the numbers of segments that it needs when it is scaled by `size`. */
const ROUND: Record<string, (m: Measures, size: number, shape: BufferGeometry) => Measures> = {
  SphereGeometry: ({ radius = 1, phiLength = 0, thetaLength = 0 }, size) => {
    const n = sides(radius * size);
    return {
      widthSegments: (n * phiLength) / (2 * Math.PI),
      heightSegments: Math.max(5, (n * thetaLength) / (2 * Math.PI)),
    };
  },
  CapsuleGeometry: ({ radius = 1 }, size) => ({
    radialSegments: sides(radius * size),
    capSegments: Math.max(2, sides(radius * size) / 4),
  }),
  IcosahedronGeometry: ({ radius = 1 }, size) => ({
    detail: sides(radius * size) < 7 ? 0 : Infinity,
  }),
  CylinderGeometry: ({ radiusTop = 0, radiusBottom = 0 }, size) => ({
    radialSegments: sides(Math.max(radiusTop, radiusBottom) * size),
  }),
  CircleGeometry: ({ radius = 1 }, size) => ({ segments: sides(radius * size) }),
  ConeGeometry: ({ radius = 1 }, size) => ({ radialSegments: sides(radius * size) }),
  TorusGeometry: ({ radius = 1, tube = 1, arc = 0 }, size) => ({
    radialSegments: Math.max(4, sides(tube * size) - 1),
    tubularSegments: (sides((radius + tube) * size) * arc) / (2 * Math.PI),
  }),
  LatheGeometry: (_, size, shape) => {
    const { points, phiLength } = (shape as LatheGeometry).parameters;
    const wide = Math.max(...points.map(({ x }) => x));
    return { segments: (sides(wide * size) * phiLength) / (2 * Math.PI) };
  },
};

type Turn = (shape: BufferGeometry) => BufferGeometry;

/** The rotations that models apply to a geometry after creating it. */
const TURNS: readonly Turn[] = [
  (shape) => shape,
  (shape) => shape.rotateX(-Math.PI / 2),
  (shape) => shape.rotateX(Math.PI / 2),
  (shape) => shape.rotateZ(Math.PI / 2),
];

/** The rotation of each geometry that was looked up before. */
const laid = new WeakMap<BufferGeometry, Turn | null>();

/**
 * Returns how a geometry was rotated after its creation, found by comparison with a new one; null if it was also
 * changed in another way.
 */
function turnOf(shape: BufferGeometry, make: () => BufferGeometry): Turn | null {
  let turn = laid.get(shape);
  if (turn === undefined) {
    const now = shape.attributes.position?.array ?? [];
    const same = (v: number, i: number) => Math.abs(v - (now[i] ?? 0)) < 1e-6;
    turn = TURNS.find((lay) => lay(make()).attributes.position?.array.every(same)) ?? null;
    laid.set(shape, turn);
  }
  return turn;
}

/** Simplified copies of each geometry, by their numbers of segments. */
const cuts = new WeakMap<BufferGeometry, Map<string, BufferGeometry>>();

/**
 * Returns a round geometry with only as many segments as can be seen at its size in the model. So builders can make a
 * button from a ball without thinking about triangles.
 */
export function cutToSize(shape: BufferGeometry, size: number): BufferGeometry {
  const measures = 'parameters' in shape && (shape.parameters as Measures);
  const needs = measures && ROUND[shape.type]?.(measures, size, shape);
  if (!measures || !needs) return shape;
  const fewer = Object.entries(needs)
    .map(([name, n]) => [name, Math.ceil(n)] as const)
    .filter(([name, n]) => n < (measures[name] ?? 0));
  if (!fewer.length) return shape;
  // three.js lists a geometry's parameters in the order of its constructor's arguments
  const Shape = shape.constructor as new (...args: number[]) => BufferGeometry;
  const make = (m: Measures) => new Shape(...Object.values(m));
  const lay = turnOf(shape, () => make(measures));
  if (!lay) return shape;
  const known = cuts.get(shape) ?? new Map<string, BufferGeometry>();
  const key = fewer.join();
  const cut = known.get(key) ?? lay(make({ ...measures, ...Object.fromEntries(fewer) }));
  cuts.set(shape, known.set(key, cut));
  return cut;
}
