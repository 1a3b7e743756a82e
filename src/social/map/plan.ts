import type { Pos } from '../../engine/core/points';

// Layout of the map, in metres: x to the right, z towards the viewer.

/** Distance between two columns of farms. */
const COLUMN_SPACING = 18;
/** Additional distance between two columns if a brook runs between them. */
const SPACE_FOR_BROOK = 10;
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
  /** true if the lot is in the back row of its village */
  isInBackRow: boolean;
  /** z of the camera's target at which the lot's village is in view */
  cameraTargetZ: number;
}

export interface MapPlan {
  /** all lots, ordered by distance from the middle, where the map opens */
  lots: Lot[];
  /** number of lots that are taken */
  farmCount: number;
  villageCount: number;
  columnCount: number;
  /** each trail and each brook is a curve through its points */
  trails: Pos[][];
  brooks: Pos[][];
  bridges: Pos[];
  /** area of the woods around the villages */
  x0: number;
  x1: number;
  z0: number;
  z1: number;
  /** z of the point at which the camera looks if the map has no farms */
  cameraTargetZ: number;
}

/** Plans the map for this number of farms. */
export function planMap(peopleCount: number): MapPlan {
  const farmCount = Math.min(peopleCount, MAX_FARMS);
  const villageCount = Math.max(1, Math.round(Math.sqrt(farmCount / 7.8)));
  const columnCount = Math.max(3, Math.ceil(farmCount / (2 * villageCount)));
  const makeList = <T>(count: number, make: (i: number) => T) =>
    Array.from({ length: count }, (_, i) => make(i));

  const brookGaps = makeList(
    Math.ceil((columnCount - 1) / COLUMNS_PER_BROOK),
    (i) => i * COLUMNS_PER_BROOK,
  );
  const columnOffsets = makeList(
    columnCount,
    (column) =>
      COLUMN_SPACING * column +
      SPACE_FOR_BROOK * brookGaps.filter((gapIndex) => gapIndex < column).length,
  );
  const halfWidth = (columnOffsets.at(-1) ?? 0) / 2;
  const columnXs = columnOffsets.map((x) => x - halfWidth);
  const backRowZs = makeList(
    villageCount,
    (villageIndex) =>
      VILLAGE_SPACING * villageIndex - (VILLAGE_SPACING * (villageCount - 1) + ROW_SPACING) / 2,
  );

  const middleZ = (backRowZs[Math.floor((villageCount - 1) / 2)] ?? 0) + ROW_SPACING / 2;
  const distanceFromMiddle = ({ x, z }: Pos) => x ** 2 + (1.6 * (z - middleZ)) ** 2;
  const lots = backRowZs
    .flatMap((z) => [
      ...columnXs.map((x) => ({
        x: x + BACK_ROW_SHIFT,
        z,
        isInBackRow: true,
        cameraTargetZ: z + 12.5,
      })),
      ...columnXs.map((x) => ({
        x: x + FRONT_ROW_SHIFT,
        z: z + ROW_SPACING,
        isInBackRow: false,
        cameraTargetZ: z + 12.5,
      })),
    ])
    .sort((a, b) => distanceFromMiddle(a) - distanceFromMiddle(b));

  const leftX = (columnXs[0] ?? 0) + BACK_ROW_SHIFT;
  const rightX = (columnXs.at(-1) ?? 0) + FRONT_ROW_SHIFT;
  const z0 = (backRowZs[0] ?? 0) - 175;
  const z1 = (backRowZs.at(-1) ?? 0) + ROW_SPACING + 75;
  const brooks = brookGaps.map((gapIndex) =>
    planBrook(((columnXs[gapIndex] ?? 0) + (columnXs[gapIndex + 1] ?? 0)) / 2, backRowZs, z0, z1),
  );
  return {
    lots,
    farmCount,
    villageCount,
    columnCount,
    trails: planTrails(columnXs, backRowZs, leftX - 16, z0, z1),
    brooks: brooks.map(({ course }) => course),
    bridges: brooks.flatMap((brook) => brook.bridges),
    x0: leftX - 150,
    x1: rightX + 150,
    z0,
    z1,
    cameraTargetZ: middleZ + 3,
  };
}

/** Plans a loop through each village, and a long trail on the left that connects them and leaves the woods. */
function planTrails(
  columnXs: number[],
  backRowZs: number[],
  leftX: number,
  z0: number,
  z1: number,
): Pos[][] {
  const rightX = (columnXs.at(-1) ?? 0) + 13;
  const villageLoops = backRowZs.map((rowZ) => {
    const backTrailZ = rowZ + TRAIL_DISTANCE;
    const frontTrailZ = rowZ + ROW_SPACING + TRAIL_DISTANCE;
    return [
      { x: leftX, z: backTrailZ },
      ...columnXs.map((x) => ({ x: x + BACK_ROW_SHIFT, z: backTrailZ })),
      { x: rightX - 3, z: backTrailZ + 1 },
      { x: rightX, z: (backTrailZ + frontTrailZ) / 2 },
      { x: rightX - 3, z: frontTrailZ - 1 },
      ...columnXs.map((x) => ({ x: x + FRONT_ROW_SHIFT, z: frontTrailZ })).reverse(),
      { x: leftX, z: frontTrailZ },
    ];
  });
  const firstTrailZ = (backRowZs[0] ?? 0) + TRAIL_DISTANCE;
  const connection = backRowZs.flatMap((rowZ, villageIndex) => {
    const backTrailZ = rowZ + TRAIL_DISTANCE;
    const frontTrailZ = rowZ + ROW_SPACING + TRAIL_DISTANCE;
    const nextRowZ = backRowZs[villageIndex + 1];
    return [
      { x: leftX, z: backTrailZ },
      { x: leftX - 1.5, z: (backTrailZ + frontTrailZ) / 2 },
      { x: leftX, z: frontTrailZ },
      {
        x: leftX + 1.5,
        z:
          nextRowZ === undefined ? frontTrailZ + 45 : (frontTrailZ + nextRowZ + TRAIL_DISTANCE) / 2,
      },
    ];
  });
  const entrance = [
    { x: leftX - 9, z: z0 - 10 },
    { x: leftX + 1, z: firstTrailZ - 45 },
  ];
  return [...villageLoops, [...entrance, ...connection, { x: leftX - 6, z: z1 + 10 }]];
}

/** Plans the course of a brook between two columns, with a bridge at each trail that it crosses. */
function planBrook(centreX: number, backRowZs: number[], z0: number, z1: number) {
  const backX = centreX + BACK_ROW_SHIFT;
  const frontX = backX + FRONT_ROW_SHIFT - BACK_ROW_SHIFT;
  const firstRowZ = backRowZs[0] ?? 0;
  const course: Pos[] = [
    { x: backX + 3, z: z0 - 10 },
    { x: backX - 3, z: (z0 + firstRowZ) / 2 },
  ];
  const bridges: Pos[] = [];
  backRowZs.forEach((rowZ, villageIndex) => {
    const crossings = [
      { x: backX, z: rowZ + TRAIL_DISTANCE },
      { x: frontX, z: rowZ + ROW_SPACING + TRAIL_DISTANCE },
    ] as const;
    bridges.push(...crossings);
    const nextRowZ = backRowZs[villageIndex + 1];
    const nextBendZ = nextRowZ === undefined ? z1 + 10 : (crossings[1].z + nextRowZ - 7) / 2;
    course.push(
      { x: backX, z: rowZ - 7 },
      crossings[0],
      { x: frontX, z: rowZ + ROW_SPACING + 1 },
      crossings[1],
      {
        x: (backX + frontX) / 2 + (villageIndex % 2 ? 2.5 : -2.5),
        z: nextBendZ,
      },
    );
  });
  return { course, bridges };
}
