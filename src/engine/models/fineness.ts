import type { BufferGeometry, LatheGeometry } from 'three';

/**
 * How far a rounded outline may fall short of its circle, in metres: a quarter of a pixel on the
 * farm, and not to be seen in a portrait either.
 */
const SHORT = 0.004;

/** How many sides a whole circle of radius r needs. */
const sides = (r: number) => Math.max(5, Math.PI / Math.acos(1 - Math.min(0.8, SHORT / r)));

type Measures = Record<string, number>;

/** For each kind of round shape, the numbers of its segments where it has the given size. */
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

/** How a shape may have been laid since it was made. */
const TURNS: readonly Turn[] = [
  (shape) => shape,
  (shape) => shape.rotateX(-Math.PI / 2),
  (shape) => shape.rotateX(Math.PI / 2),
  (shape) => shape.rotateZ(Math.PI / 2),
];

const laid = new WeakMap<BufferGeometry, Turn | null>();

/** How a shape was turned after it was made from its measures; null when it was bent or moved, too. */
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

/** What was already made of a shape, by its numbers of sides. */
const cuts = new WeakMap<BufferGeometry, Map<string, BufferGeometry>>();

/**
 * A round shape with as many sides as one can see at its size in the model, and no more than it has.
 * So nobody needs to think of it who builds a button from a ball.
 */
export function cutToSize(shape: BufferGeometry, size: number): BufferGeometry {
  const measures = 'parameters' in shape && (shape.parameters as Measures);
  const needs = measures && ROUND[shape.type]?.(measures, size, shape);
  if (!measures || !needs) return shape;
  const fewer = Object.entries(needs)
    .map(([name, n]) => [name, Math.ceil(n)] as const)
    .filter(([name, n]) => n < (measures[name] ?? 0));
  if (!fewer.length) return shape;
  // the library lists a shape's measures in the order in which it takes them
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
