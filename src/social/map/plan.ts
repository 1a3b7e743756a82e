import type { Pos } from '../../engine/core/points';

// Layout of the map, in metres: x to the right, z towards the viewer.

/** Distance between two columns of farms. */
const COLUMN_SPACING = 18;
/** Additional distance if a brook runs between them. */
const BROOK_SPACING = 10;
/** Number of columns from one brook to the next. */
const COLUMNS_PER_BROOK = 7;
/** Distance between the two rows of a village. */
const ROW_SPACING = 19;
/** Distance between two villages. */
const VILLAGE_SPACING = 56;
/** Distance from a farm's middle to the trail in front of it. */
export const TRAIL_DISTANCE = 9.4;
/** Offset of the back row in x: the rows are staggered, so that no house hides the one behind it. */
const BACK_ROW_SHIFT = -0.12 * COLUMN_SPACING;
/** Offset of the front row in x. */
const FRONT_ROW_SHIFT = 0.18 * COLUMN_SPACING;
/** Maximum number of farms: the player's own and 200 others. */
const MAX_FARMS = 201;

/** The place for one farm. */
export interface Lot extends Pos {
  /** in the back row of its village */
  back: boolean;
  /** z of the camera's target that shows its village */
  zc: number;
}

export interface MapPlan {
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

export function planMap(people: number): MapPlan {
  const farms = Math.min(people, MAX_FARMS);
  const villages = Math.max(1, Math.round(Math.sqrt(farms / 7.8)));
  const columns = Math.max(3, Math.ceil(farms / (2 * villages)));
  const repeat = <T>(n: number, make: (i: number) => T) =>
    Array.from({ length: n }, (_, i) => make(i));

  const brookGaps = repeat(
    Math.ceil((columns - 1) / COLUMNS_PER_BROOK),
    (i) => i * COLUMNS_PER_BROOK,
  );
  const columnOffsets = repeat(
    columns,
    (c) => COLUMN_SPACING * c + BROOK_SPACING * brookGaps.filter((k) => k < c).length,
  );
  const half = (columnOffsets.at(-1) ?? 0) / 2;
  const columnXs = columnOffsets.map((x) => x - half);
  const backRowZs = repeat(
    villages,
    (p) => VILLAGE_SPACING * p - (VILLAGE_SPACING * (villages - 1) + ROW_SPACING) / 2,
  );

  const middle = (backRowZs[Math.floor((villages - 1) / 2)] ?? 0) + ROW_SPACING / 2;
  const distanceFromMiddle = ({ x, z }: Pos) => x ** 2 + (1.6 * (z - middle)) ** 2;
  const lots = backRowZs
    .flatMap((z) => [
      ...columnXs.map((x) => ({ x: x + BACK_ROW_SHIFT, z, back: true, zc: z + 12.5 })),
      ...columnXs.map((x) => ({
        x: x + FRONT_ROW_SHIFT,
        z: z + ROW_SPACING,
        back: false,
        zc: z + 12.5,
      })),
    ])
    .sort((a, b) => distanceFromMiddle(a) - distanceFromMiddle(b));

  const left = (columnXs[0] ?? 0) + BACK_ROW_SHIFT;
  const right = (columnXs.at(-1) ?? 0) + FRONT_ROW_SHIFT;
  const z0 = (backRowZs[0] ?? 0) - 175;
  const z1 = (backRowZs.at(-1) ?? 0) + ROW_SPACING + 75;
  const brooks = brookGaps.map((k) =>
    planBrook(((columnXs[k] ?? 0) + (columnXs[k + 1] ?? 0)) / 2, backRowZs, z0, z1),
  );
  return {
    lots,
    farms,
    villages,
    columns,
    trails: planTrails(columnXs, backRowZs, left - 16, z0, z1),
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
function planTrails(
  columnXs: number[],
  backRowZs: number[],
  start: number,
  z0: number,
  z1: number,
): Pos[][] {
  const end = (columnXs.at(-1) ?? 0) + 13;
  const rounds = backRowZs.map((back) => {
    const a = back + TRAIL_DISTANCE;
    const b = back + ROW_SPACING + TRAIL_DISTANCE;
    return [
      { x: start, z: a },
      ...columnXs.map((x) => ({ x: x + BACK_ROW_SHIFT, z: a })),
      { x: end - 3, z: a + 1 },
      { x: end, z: (a + b) / 2 },
      { x: end - 3, z: b - 1 },
      ...columnXs.map((x) => ({ x: x + FRONT_ROW_SHIFT, z: b })).reverse(),
      { x: start, z: b },
    ];
  });
  const first = (backRowZs[0] ?? 0) + TRAIL_DISTANCE;
  const long = backRowZs.flatMap((back, p) => {
    const a = back + TRAIL_DISTANCE;
    const b = back + ROW_SPACING + TRAIL_DISTANCE;
    const next = backRowZs[p + 1];
    return [
      { x: start, z: a },
      { x: start - 1.5, z: (a + b) / 2 },
      { x: start, z: b },
      { x: start + 1.5, z: next === undefined ? b + 45 : (b + next + TRAIL_DISTANCE) / 2 },
    ];
  });
  const ends = [
    { x: start - 9, z: z0 - 10 },
    { x: start + 1, z: first - 45 },
  ];
  return [...rounds, [...ends, ...long, { x: start - 6, z: z1 + 10 }]];
}

/** The course of a brook between two columns, with a bridge at each trail that it crosses. */
function planBrook(between: number, backRowZs: number[], z0: number, z1: number) {
  const a = between + BACK_ROW_SHIFT;
  const b = a + FRONT_ROW_SHIFT - BACK_ROW_SHIFT;
  const first = backRowZs[0] ?? 0;
  const line: Pos[] = [
    { x: a + 3, z: z0 - 10 },
    { x: a - 3, z: (z0 + first) / 2 },
  ];
  const bridges: Pos[] = [];
  backRowZs.forEach((back, p) => {
    const crossings = [
      { x: a, z: back + TRAIL_DISTANCE },
      { x: b, z: back + ROW_SPACING + TRAIL_DISTANCE },
    ] as const;
    bridges.push(...crossings);
    const next = backRowZs[p + 1];
    const below = next === undefined ? z1 + 10 : (crossings[1].z + next - 7) / 2;
    line.push(
      { x: a, z: back - 7 },
      crossings[0],
      { x: b, z: back + ROW_SPACING + 1 },
      crossings[1],
      {
        x: (a + b) / 2 + (p % 2 ? 2.5 : -2.5),
        z: below,
      },
    );
  });
  return { line, bridges };
}
