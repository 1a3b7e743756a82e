import { hook } from '../core/hook';
import { apart, type Pos } from '../core/points';
import { set } from '../core/set';
import { CELL, isOwned } from './land';

/** A way through the farm's fence: its middle, and the direction that leads out. */
export interface Way {
  x: number;
  z: number;
  nx: number;
  nz: number;
}

/** An opening of the farm's fence. Each change of the land makes new records. */
export interface Gate extends Way {}

/** One for each outer side of the farm, refilled in place. */
export const gates: Gate[] = [];

/** The ways that are open to creatures of the night. */
export const fenceWays = hook((): Way[] => gates);

/** Metres from the middle of an opening: sideways, and outwards. */
const along = (g: Way, { x, z }: Pos) => (x - g.x) * g.nz - (z - g.z) * g.nx;
const across = (g: Way, { x, z }: Pos) => (x - g.x) * g.nx + (z - g.z) * g.nz;
/** The point so many metres from the middle of an opening. */
const beside = (g: Way, aside: number, out: number): Pos => ({
  x: g.x + aside * g.nz + out * g.nx,
  z: g.z - aside * g.nx + out * g.nz,
});

/** Half a side of the land, and how much longer it is for a body that must not scrape along its post. */
const HALF = CELL / 2;
const POST = 0.35;
/** How far beside its middle one still passes an opening, and how near one is between its posts. */
const ROOM = 0.7;
const POSTS = { aside: 1.3, out: 0.65 };
/** Where one turns: before an opening, and round a corner of the land. */
const BEFORE = 1.3;
const CORNER = 1;
/** Metres to such a point that count as there. */
const THERE = 0.05;

/** Where the middle of an open way lies along a side of the land, if one is that near to a place there. */
function openAt(side: Gate, place: number, near: number, ways: readonly Way[]): number | null {
  for (const way of ways) {
    const middle = along(side, way);
    if (Math.abs(middle - place) < near && Math.abs(across(side, way)) < 0.1) return middle;
  }
  return null;
}

/** One can walk straight from a to b: no fence lies between, or only where it is open. */
function clear(a: Pos, b: Pos, ways: readonly Way[]): boolean {
  // there is one gate for each side of the land
  for (const side of gates) {
    const from = across(side, a);
    const to = across(side, b);
    const crosses = from < 0 !== to < 0;
    if (!crosses && Math.abs(from) > POSTS.out) continue;
    const start = along(side, a);
    const end = along(side, b);
    const slants = Math.abs(end - start) > Math.abs(from - to);
    if (crosses) {
      const at = start + ((end - start) * from) / (from - to);
      if (Math.abs(at) > HALF + POST) continue;
      if (slants || openAt(side, at, ROOM, ways) === null) return false;
    } else if (slants) {
      // from between two posts one first goes straight on
      const middle = openAt(side, start, POSTS.aside, ways);
      if (middle !== null && Math.abs(end - middle) > Math.abs(start - middle)) return false;
    }
  }
  return true;
}

/**
 * What is known of the land while the same ways are open. The shortest way turns only before and behind an
 * opening and at the corners of the land, so the ways between those points are worked out once; a walker
 * adds the one to his first point, and the one from the last to his goal.
 */
interface Plan {
  side: Gate | undefined;
  ways: Way[];
  /** where walkers turn */
  turns: Pos[];
  /** metres from each of them to each, and to the goal that is asked for */
  far: number[][];
  left: number[];
}
const noPlan = (): Plan => ({ side: undefined, ways: [], turns: [], far: [], left: [] });
/** For creatures of the night, and for everybody else. */
const plans = { beasts: noPlan(), people: noPlan() };

/** Where one walks round the end of a side: outside its corner, or inside a notch. */
function cornerAt(side: Gate, end: 1 | -1): Pos[] {
  const out = beside(side, end * (HALF + CORNER), CORNER);
  const inner = beside(side, end * (HALF + CORNER), -CORNER);
  if (isOwned(out.x, out.z)) return [inner];
  return isOwned(inner.x, inner.z) ? [] : [out]; // the next side goes straight on
}

/** Works a plan out anew if the land or its open ways have changed. */
function look(plan: Plan, ways: readonly Way[]): void {
  const same = plan.side === gates[0] && plan.ways.length === ways.length;
  if (same && plan.ways.every((way, i) => way === ways[i])) return;
  const turns = [
    ...gates.flatMap((side) => (side.nx ? [...cornerAt(side, 1), ...cornerAt(side, -1)] : [])),
    ...ways.flatMap((way) => [beside(way, 0, BEFORE), beside(way, 0, -BEFORE)]),
  ];
  const far = turns.map((a) => turns.map((b) => (clear(a, b, ways) ? apart(a, b) : Infinity)));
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
 * Where a walker heads next on the shortest way to a goal: through an opening if the farm's fence lies
 * between, and round the corners of the land; `left` is how long that way is. Where there is none, straight on.
 * The answer is one record, written anew by the next call.
 */
export function navTarget(pos: Pos, gx: number, gz: number, beast = false): Readonly<typeof next> {
  next.x = gx;
  next.z = gz;
  next.left = apart(pos, next);
  const ways = beast ? fenceWays() : gates;
  if (clear(pos, next, ways)) return next;
  const plan = beast ? plans.beasts : plans.people;
  look(plan, ways);
  const { turns, far, left } = plan;
  for (let j = 0; j < turns.length; j++) {
    const turn = turns[j] as Pos;
    left[j] = clear(turn, next, ways) ? apart(turn, next) : Infinity;
  }
  let best = Infinity;
  let first: Pos | undefined;
  for (let i = 0; i < turns.length; i++) {
    const turn = turns[i] as Pos;
    const d = apart(pos, turn);
    // he goes on from where he is already
    if (d < THERE || d + apart(turn, next) >= best || !clear(pos, turn, ways)) continue;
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
