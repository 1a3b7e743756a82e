import { hook } from '../core/hook';
import { distanceBetween, type Pos } from '../core/points';
import { set } from '../core/set';
import { CELL, isOwned } from './land';

/** An opening in the farm's fence: its middle, and the direction that leads out. */
export interface Way {
  x: number;
  z: number;
  nx: number;
  nz: number;
}

/** A gate in the farm's fence. When the farm's land changes, new objects are made. */
export interface Gate extends Way {}

/** One gate for each outer side of the farm. The array is always the same one. */
export const gates: Gate[] = [];

/** The openings that haunts can use. */
export const fenceWays = hook((): Way[] => gates);

/** Position of a point in relation to an opening, in metres: sideways from its middle, and outwards. */
const sidewaysFrom = (g: Way, { x, z }: Pos) => (x - g.x) * g.nz - (z - g.z) * g.nx;
const outwardsFrom = (g: Way, { x, z }: Pos) => (x - g.x) * g.nx + (z - g.z) * g.nz;
/** Returns the point that lies so many metres beside the middle of an opening, and so many outside. */
const pointBeside = (g: Way, aside: number, out: number): Pos => ({
  x: g.x + aside * g.nz + out * g.nx,
  z: g.z - aside * g.nx + out * g.nz,
});

/** Half the length of a side of the land, and a margin so that walkers don't scrape along the corner, in metres. */
const HALF_SIDE = CELL / 2;
const POST_MARGIN = 0.35;
/** How far from the middle of an opening a walker can still pass, and the area between its posts. In metres. */
const PASSABLE_OFFSET = 0.7;
const BETWEEN_POSTS = { aside: 1.3, out: 0.65 };
/** Where paths turn: distance in metres from an opening, and from a corner of the land. */
const OPENING_DISTANCE = 1.3;
const CORNER_DISTANCE = 1;
/** Distance in metres at which a walker has reached such a point. */
const REACHED_DISTANCE = 0.05;

/** Returns where the middle of an open way lies on a side of the land, or null if none is that near to `place`. */
function findOpening(side: Gate, place: number, near: number, ways: readonly Way[]): number | null {
  for (const way of ways) {
    const middle = sidewaysFrom(side, way);
    if (Math.abs(middle - place) < near && Math.abs(outwardsFrom(side, way)) < 0.1) return middle;
  }
  return null;
}

/** True if a walker can go straight from a to b: no fence is in between, or only where it is open. */
function isClear(a: Pos, b: Pos, ways: readonly Way[]): boolean {
  // there is one gate for each side of the land
  for (const side of gates) {
    const from = outwardsFrom(side, a);
    const to = outwardsFrom(side, b);
    const crosses = from < 0 !== to < 0;
    if (!crosses && Math.abs(from) > BETWEEN_POSTS.out) continue;
    const start = sidewaysFrom(side, a);
    const end = sidewaysFrom(side, b);
    const slants = Math.abs(end - start) > Math.abs(from - to);
    if (crosses) {
      const at = start + ((end - start) * from) / (from - to);
      if (Math.abs(at) > HALF_SIDE + POST_MARGIN) continue;
      if (slants || findOpening(side, at, PASSABLE_OFFSET, ways) === null) return false;
    } else if (slants) {
      // between two posts, a walker has to go straight on first
      const middle = findOpening(side, start, BETWEEN_POSTS.aside, ways);
      if (middle !== null && Math.abs(end - middle) > Math.abs(start - middle)) return false;
    }
  }
  return true;
}

/**
 * Precomputed paths, valid as long as the same ways are open. A shortest path turns only in front of and behind an
 * opening, and at the corners of the land. The distances between all these points are computed once; `navTarget` then
 * adds the distance from the walker to the first point, and from the last point to the goal.
 */
interface Plan {
  side: Gate | undefined;
  ways: Way[];
  /** the points where paths turn */
  turns: Pos[];
  /** distance in metres from each point to each other, and from each to the goal that was asked for last */
  far: number[][];
  left: number[];
}
const emptyPlan = (): Plan => ({ side: undefined, ways: [], turns: [], far: [], left: [] });
/** For haunts, and for everybody else. */
const plans = { beasts: emptyPlan(), people: emptyPlan() };

/** Returns the points where paths go round the end of a side: outside the corner, or inside a notch of the land. */
function cornerTurns(side: Gate, end: 1 | -1): Pos[] {
  const out = pointBeside(side, end * (HALF_SIDE + CORNER_DISTANCE), CORNER_DISTANCE);
  const inner = pointBeside(side, end * (HALF_SIDE + CORNER_DISTANCE), -CORNER_DISTANCE);
  if (isOwned(out.x, out.z)) return [inner];
  return isOwned(inner.x, inner.z) ? [] : [out]; // none where the next side continues in a straight line
}

/** Updates a plan if the land or its open ways have changed. */
function updatePlan(plan: Plan, ways: readonly Way[]): void {
  const same = plan.side === gates[0] && plan.ways.length === ways.length;
  if (same && plan.ways.every((way, i) => way === ways[i])) return;
  const turns = [
    ...gates.flatMap((side) =>
      side.nx ? [...cornerTurns(side, 1), ...cornerTurns(side, -1)] : [],
    ),
    ...ways.flatMap((way) => [
      pointBeside(way, 0, OPENING_DISTANCE),
      pointBeside(way, 0, -OPENING_DISTANCE),
    ]),
  ];
  const far = turns.map((a) =>
    turns.map((b) => (isClear(a, b, ways) ? distanceBetween(a, b) : Infinity)),
  );
  for (const [k, on] of far.entries()) {
    for (const row of far) {
      const first = row[k] as number;
      if (first === Infinity) continue;
      for (const [j, rest] of on.entries()) row[j] = Math.min(row[j] as number, first + rest);
    }
  }
  set(plan, { side: gates[0], ways: [...ways], turns, far });
}

const next = { x: 0, z: 0, left: 0 };

/**
 * Pathfinding around the farm's fence: returns the next point on the shortest way to a goal, which may lead through an
 * opening or round a corner of the land. `left` is the length of that way in metres. If there is none, the result is
 * the goal itself. The returned object is overwritten by the next call.
 */
export function navTarget(pos: Pos, gx: number, gz: number, beast = false): Readonly<typeof next> {
  next.x = gx;
  next.z = gz;
  next.left = distanceBetween(pos, next);
  const ways = beast ? fenceWays() : gates;
  if (isClear(pos, next, ways)) return next;
  const plan = beast ? plans.beasts : plans.people;
  updatePlan(plan, ways);
  const { turns, far, left } = plan;
  for (let j = 0; j < turns.length; j++) {
    const turn = turns[j] as Pos;
    left[j] = isClear(turn, next, ways) ? distanceBetween(turn, next) : Infinity;
  }
  let best = Infinity;
  let first: Pos | undefined;
  for (let i = 0; i < turns.length; i++) {
    const turn = turns[i] as Pos;
    const d = distanceBetween(pos, turn);
    // the walker stands there already
    if (
      d < REACHED_DISTANCE ||
      d + distanceBetween(turn, next) >= best ||
      !isClear(pos, turn, ways)
    )
      continue;
    const on = far[i] as number[];
    for (let j = 0; j < turns.length; j++) {
      const all = d + (on[j] as number) + (left[j] as number);
      if (all >= best) continue;
      best = all;
      first = turn;
    }
  }
  if (first) set(next, { x: first.x, z: first.z, left: best });
  return next;
}
