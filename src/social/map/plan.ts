import type { Pos } from '../../engine/core/points';

// Layout of the map, in metres: x to the right, z towards the viewer.

/** Distance between two columns of farms. */
const COLUMN = 18;
/** Additional distance if a brook runs between them. */
const BROOK = 10;
/** Number of columns from one brook to the next. */
const BROOK_EVERY = 7;
/** Distance between the two rows of a village. */
const ROW = 19;
/** Distance between two villages. */
const VILLAGE = 56;
/** Distance from a farm's middle to the trail in front of it. */
export const TO_TRAIL = 9.4;
/** Offset of the back row in x: the rows are staggered, so that no house hides the one behind it. */
const BACK_SHIFT = -0.12 * COLUMN;
/** Offset of the front row in x. */
const FRONT_SHIFT = 0.18 * COLUMN;
/** Maximum number of farms: the player's own and 200 others. */
const MOST = 201;

/** The place for one farm. */
export interface Lot extends Pos {
  /** in the back row of its village */
  back: boolean;
  /** z of the camera's target that shows its village */
  zc: number;
}

export interface Plan {
  /** ordered by distance from the middle, where the map opens */
  lots: Lot[];
  /** number of lots that are taken */
  farms: number;
  villages: number;
  columns: number;
  /** curves, each given by its points */
  trails: Pos[][];
  brooks: Pos[][];
  bridges: Pos[];
  /** area of the woods around the villages */
  x0: number;
  x1: number;
  z0: number;
  z1: number;
  /** z of the camera's target on a map without farms */
  zc: number;
}

export function planOf(people: number): Plan {
  const farms = Math.min(people, MOST);
  const villages = Math.max(1, Math.round(Math.sqrt(farms / 7.8)));
  const columns = Math.max(3, Math.ceil(farms / (2 * villages)));
  const each = <T>(n: number, make: (i: number) => T) =>
    Array.from({ length: n }, (_, i) => make(i));

  const gaps = each(Math.ceil((columns - 1) / BROOK_EVERY), (i) => i * BROOK_EVERY);
  const wide = each(columns, (c) => COLUMN * c + BROOK * gaps.filter((k) => k < c).length);
  const half = (wide.at(-1) ?? 0) / 2;
  const xs = wide.map((x) => x - half);
  const backs = each(villages, (p) => VILLAGE * p - (VILLAGE * (villages - 1) + ROW) / 2);

  const middle = (backs[Math.floor((villages - 1) / 2)] ?? 0) + ROW / 2;
  const apart = ({ x, z }: Pos) => x ** 2 + (1.6 * (z - middle)) ** 2;
  const lots = backs
    .flatMap((z) => [
      ...xs.map((x) => ({ x: x + BACK_SHIFT, z, back: true, zc: z + 12.5 })),
      ...xs.map((x) => ({ x: x + FRONT_SHIFT, z: z + ROW, back: false, zc: z + 12.5 })),
    ])
    .sort((a, b) => apart(a) - apart(b));

  const left = (xs[0] ?? 0) + BACK_SHIFT;
  const right = (xs.at(-1) ?? 0) + FRONT_SHIFT;
  const z0 = (backs[0] ?? 0) - 175;
  const z1 = (backs.at(-1) ?? 0) + ROW + 75;
  const brooks = gaps.map((k) => brook(((xs[k] ?? 0) + (xs[k + 1] ?? 0)) / 2, backs, z0, z1));
  return {
    lots,
    farms,
    villages,
    columns,
    trails: trails(xs, backs, left - 16, z0, z1),
    brooks: brooks.map(({ line }) => line),
    bridges: brooks.flatMap((one) => one.bridges),
    x0: left - 150,
    x1: right + 150,
    z0,
    z1,
    zc: middle + 3,
  };
}

/** A loop through each village, and a long trail on the left that connects them and leaves the woods. */
function trails(xs: number[], backs: number[], start: number, z0: number, z1: number): Pos[][] {
  const end = (xs.at(-1) ?? 0) + 13;
  const rounds = backs.map((back) => {
    const a = back + TO_TRAIL;
    const b = back + ROW + TO_TRAIL;
    return [
      { x: start, z: a },
      ...xs.map((x) => ({ x: x + BACK_SHIFT, z: a })),
      { x: end - 3, z: a + 1 },
      { x: end, z: (a + b) / 2 },
      { x: end - 3, z: b - 1 },
      ...xs.map((x) => ({ x: x + FRONT_SHIFT, z: b })).reverse(),
      { x: start, z: b },
    ];
  });
  const first = (backs[0] ?? 0) + TO_TRAIL;
  const long = backs.flatMap((back, p) => {
    const a = back + TO_TRAIL;
    const b = back + ROW + TO_TRAIL;
    const next = backs[p + 1];
    return [
      { x: start, z: a },
      { x: start - 1.5, z: (a + b) / 2 },
      { x: start, z: b },
      { x: start + 1.5, z: next === undefined ? b + 45 : (b + next + TO_TRAIL) / 2 },
    ];
  });
  const ends = [
    { x: start - 9, z: z0 - 10 },
    { x: start + 1, z: first - 45 },
  ];
  return [...rounds, [...ends, ...long, { x: start - 6, z: z1 + 10 }]];
}

/** The course of a brook between two columns, with a bridge at each trail that it crosses. */
function brook(between: number, backs: number[], z0: number, z1: number) {
  const a = between + BACK_SHIFT;
  const b = a + FRONT_SHIFT - BACK_SHIFT;
  const first = backs[0] ?? 0;
  const line: Pos[] = [
    { x: a + 3, z: z0 - 10 },
    { x: a - 3, z: (z0 + first) / 2 },
  ];
  const bridges: Pos[] = [];
  backs.forEach((back, p) => {
    const crossings = [
      { x: a, z: back + TO_TRAIL },
      { x: b, z: back + ROW + TO_TRAIL },
    ] as const;
    bridges.push(...crossings);
    const next = backs[p + 1];
    const below = next === undefined ? z1 + 10 : (crossings[1].z + next - 7) / 2;
    line.push({ x: a, z: back - 7 }, crossings[0], { x: b, z: back + ROW + 1 }, crossings[1], {
      x: (a + b) / 2 + (p % 2 ? 2.5 : -2.5),
      z: below,
    });
  });
  return { line, bridges };
}
