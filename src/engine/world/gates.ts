import { hook } from '../core/hook';
import { distanceBetween, type Pos } from '../core/points';
import { setFields } from '../core/set';
import { CELL, isOwned } from './land';

/** An opening in the farm's fence: its middle, and the direction that leads out. */
export interface Opening {
  x: number;
  z: number;
  outwardsX: number;
  outwardsZ: number;
}

/** A gate in the farm's fence. When the farm's land changes, new `Gate` objects replace all old ones. */
export interface Gate extends Opening {}

/** One gate for each outer side of the farm. The array is always the same one. */
export const gates: Gate[] = [];

/** The openings that haunts (creatures that attack at night) can use. */
export const fenceWays = hook((): Opening[] => gates);

/** Return the position of a point relative to an opening, in metres: sideways from its middle, and outwards. */
const sidewaysFrom = (opening: Opening, { x, z }: Pos) =>
  (x - opening.x) * opening.outwardsZ - (z - opening.z) * opening.outwardsX;
const outwardsFrom = (opening: Opening, { x, z }: Pos) =>
  (x - opening.x) * opening.outwardsX + (z - opening.z) * opening.outwardsZ;
/** Returns a point from its position relative to an opening: the inverse of the two functions above. */
const pointFromOpening = (opening: Opening, sideways: number, outwards: number): Pos => ({
  x: opening.x + sideways * opening.outwardsZ + outwards * opening.outwardsX,
  z: opening.z - sideways * opening.outwardsX + outwards * opening.outwardsZ,
});

/** Half the length of a land cell's side, in metres. */
const HALF_CELL_SIZE = CELL / 2;
/** Metres that walkers keep from the corner post of a fence, so that they don't scrape along it. */
const POST_MARGIN = 0.35;
/** Maximum distance from the middle of an opening at which a walker can pass, in metres. */
const PASSABLE_OFFSET = 0.7;
/** Half the size of the area between the posts of an opening, in metres. */
const HALF_OPENING_SIZE = { sideways: 1.3, outwards: 0.65 };
/** Distance in metres from an opening at which paths turn. */
const OPENING_TURN_DISTANCE = 1.3;
/** Distance in metres from a corner of the land at which paths turn. */
const CORNER_TURN_DISTANCE = 1;
/** Distance in metres at which a walker has reached a turning point. */
const REACHED_DISTANCE = 0.05;

/**
 * Looks for an opening within `maxDistance` of a point on one side of the land. Returns the position of the opening's
 * middle, or null. Positions are measured in metres along the side, from the middle of its gate.
 */
function findOpeningPosition(
  sideGate: Gate,
  position: number,
  maxDistance: number,
  openings: readonly Opening[],
): number | null {
  for (const opening of openings) {
    const openingPosition = sidewaysFrom(sideGate, opening);
    if (
      Math.abs(openingPosition - position) < maxDistance &&
      Math.abs(outwardsFrom(sideGate, opening)) < 0.1
    )
      return openingPosition;
  }
  return null;
}

/**
 * True if a walker can go in a straight line: there is no fence in between, or an opening where the line crosses it.
 */
function isWayClear(startPosition: Pos, goalPosition: Pos, openings: readonly Opening[]): boolean {
  // there is one gate for each side of the land
  for (const sideGate of gates) {
    const startOutwards = outwardsFrom(sideGate, startPosition);
    const goalOutwards = outwardsFrom(sideGate, goalPosition);
    const isCrossing = startOutwards < 0 !== goalOutwards < 0;
    if (!isCrossing && Math.abs(startOutwards) > HALF_OPENING_SIZE.outwards) continue;
    const startSideways = sidewaysFrom(sideGate, startPosition);
    const goalSideways = sidewaysFrom(sideGate, goalPosition);
    const isSlanted =
      Math.abs(goalSideways - startSideways) > Math.abs(startOutwards - goalOutwards);
    if (isCrossing) {
      const crossingPoint =
        startSideways +
        ((goalSideways - startSideways) * startOutwards) / (startOutwards - goalOutwards);
      if (Math.abs(crossingPoint) > HALF_CELL_SIZE + POST_MARGIN) continue;
      if (
        isSlanted ||
        findOpeningPosition(sideGate, crossingPoint, PASSABLE_OFFSET, openings) === null
      )
        return false;
    } else if (isSlanted) {
      // a walker between the two posts of an opening can't go further to the side: the post is in the way
      const openingPosition = findOpeningPosition(
        sideGate,
        startSideways,
        HALF_OPENING_SIZE.sideways,
        openings,
      );
      if (
        openingPosition !== null &&
        Math.abs(goalSideways - openingPosition) > Math.abs(startSideways - openingPosition)
      )
        return false;
    }
  }
  return true;
}

/**
 * Precomputed distances for pathfinding, valid until the land or its openings change. A shortest path turns only in
 * front of and behind an opening, and at the corners of the land. The distances between all these points are computed
 * once; `navTarget` then adds the distance from the walker to the first point, and from the last point to the goal.
 */
interface PathPlan {
  /** the first gate and all openings when the plan was made: if they have changed, it is out of date */
  firstGate: Gate | undefined;
  openings: Opening[];
  /** the points where paths turn */
  turningPoints: Pos[];
  /** length of the shortest path between each two turning points, in metres */
  distances: number[][];
  /** distance in metres from each turning point to the goal of the latest search; Infinity if a fence is in between */
  goalDistances: number[];
}
const makePathPlan = (): PathPlan => ({
  firstGate: undefined,
  openings: [],
  turningPoints: [],
  distances: [],
  goalDistances: [],
});
/** Plans for haunts (creatures that attack at night), which can also use holes in the fence, and for all others. */
const pathPlans = { haunts: makePathPlan(), others: makePathPlan() };

/**
 * Returns the point where paths turn at one end of a gate's side of the land. At an outer corner, the point is outside
 * the land; at an inner corner, it is inside. Where the fence goes straight on, there is none.
 */
function cornerTurningPoints(sideGate: Gate, cornerSide: 1 | -1): Pos[] {
  const outerPoint = pointFromOpening(
    sideGate,
    cornerSide * (HALF_CELL_SIZE + CORNER_TURN_DISTANCE),
    CORNER_TURN_DISTANCE,
  );
  const innerPoint = pointFromOpening(
    sideGate,
    cornerSide * (HALF_CELL_SIZE + CORNER_TURN_DISTANCE),
    -CORNER_TURN_DISTANCE,
  );
  if (isOwned(outerPoint.x, outerPoint.z)) return [innerPoint];
  return isOwned(innerPoint.x, innerPoint.z) ? [] : [outerPoint]; // none where the next side continues in a straight line
}

/** Updates a plan if the land or its openings have changed. */
function updatePathPlan(plan: PathPlan, openings: readonly Opening[]): void {
  const isSameLand = plan.firstGate === gates[0] && plan.openings.length === openings.length;
  if (isSameLand && plan.openings.every((opening, i) => opening === openings[i])) return;
  const turningPoints = [
    ...gates.flatMap((sideGate) =>
      sideGate.outwardsX
        ? [...cornerTurningPoints(sideGate, 1), ...cornerTurningPoints(sideGate, -1)]
        : [],
    ),
    ...openings.flatMap((opening) => [
      pointFromOpening(opening, 0, OPENING_TURN_DISTANCE),
      pointFromOpening(opening, 0, -OPENING_TURN_DISTANCE),
    ]),
  ];
  const distances = turningPoints.map((from) =>
    turningPoints.map((to) =>
      isWayClear(from, to, openings) ? distanceBetween(from, to) : Infinity,
    ),
  );
  for (const [via, onwardDistances] of distances.entries()) {
    for (const distancesRow of distances) {
      const distanceBefore = distancesRow[via] as number;
      if (distanceBefore === Infinity) continue;
      for (const [j, distanceAfter] of onwardDistances.entries())
        distancesRow[j] = Math.min(distancesRow[j] as number, distanceBefore + distanceAfter);
    }
  }
  setFields(plan, {
    firstGate: gates[0],
    openings: [...openings],
    turningPoints,
    distances,
  });
}

/** The object that `navTarget` returns: the next point on the way, or the goal itself. */
const target = { x: 0, z: 0, distanceLeft: 0 };

/**
 * Pathfinding around the farm's fence: returns the next point on the shortest path to a goal, which may lead through an
 * opening or round a corner of the land. `distanceLeft` is the length of that path in metres. If there is no path,
 * returns the goal itself. The next call overwrites the returned object.
 */
export function navTarget(
  pos: Pos,
  goalX: number,
  goalZ: number,
  isHaunt = false,
): Readonly<typeof target> {
  target.x = goalX;
  target.z = goalZ;
  target.distanceLeft = distanceBetween(pos, target);
  const openings = isHaunt ? fenceWays() : gates;
  if (isWayClear(pos, target, openings)) return target;
  const plan = isHaunt ? pathPlans.haunts : pathPlans.others;
  updatePathPlan(plan, openings);
  const { turningPoints, distances, goalDistances } = plan;
  for (let j = 0; j < turningPoints.length; j++) {
    const turningPoint = turningPoints[j] as Pos;
    goalDistances[j] = isWayClear(turningPoint, target, openings)
      ? distanceBetween(turningPoint, target)
      : Infinity;
  }
  let shortestLength = Infinity;
  let firstTurn: Pos | undefined;
  for (let i = 0; i < turningPoints.length; i++) {
    const turningPoint = turningPoints[i] as Pos;
    const distance = distanceBetween(pos, turningPoint);
    // skips points that the walker has reached, that can't shorten the path, or that are behind the fence
    if (
      distance < REACHED_DISTANCE ||
      distance + distanceBetween(turningPoint, target) >= shortestLength ||
      !isWayClear(pos, turningPoint, openings)
    )
      continue;
    const onwardDistances = distances[i] as number[];
    for (let j = 0; j < turningPoints.length; j++) {
      const pathLength = distance + (onwardDistances[j] as number) + (goalDistances[j] as number);
      if (pathLength >= shortestLength) continue;
      shortestLength = pathLength;
      firstTurn = turningPoint;
    }
  }
  if (firstTurn)
    setFields(target, { x: firstTurn.x, z: firstTurn.z, distanceLeft: shortestLength });
  return target;
}
