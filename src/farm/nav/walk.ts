import { game } from '../../engine/core/game';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { clampWorld } from '../../engine/world/sea';
import { resolveObstacles } from '../../engine/world/solid';
import { onPath } from '../walking';
import { NAV_TIGHT, updateGrid } from './grid';
import { beginSearch, continueSearch, currentSearch, type Route } from './search';

/** A path that a walker follows. Modules that move walkers may add fields of their own. */
export interface NavState {
  /** the goal that it was planned for */
  gx: number;
  gz: number;
  /** the points of the path; null if there is none */
  pts: Pos[] | null;
  /** index in `pts` of the point that the walker is heading for */
  i: number;
  /** `game.time` when it was planned */
  t: number;
  /** leads through narrow gaps, where the walker's body counts as slimmer */
  tight: boolean;
  /** number of plans in a row that failed, or that were made because the walker was stuck */
  tries: number;
  /** seconds until the next check of the walker's progress */
  chk: number;
  /** distance to the next point at the last check, in metres */
  lastD: number;
  /** number of checks in a row without progress */
  stuck: number;
  /** the walker was stuck, so the path has to be planned again */
  again?: boolean;
}

/** Anything that finds its own path, such as a worker. */
export interface Walker {
  pos: Pos;
  yaw: number;
  /** how fully the walking animation plays, 0 to 1; the module that owns the walker resets it before each step */
  moving: number;
  nav: NavState | null;
}

/**
 * Radius of a walker's body for collisions, in metres. Paths are planned for a wider one, to avoid scraping corners.
 */
const NAV_R = 0.3;
/** The same on paths through narrow gaps. */
const NAV_R_TIGHT = NAV_TIGHT - 0.02;
/** Seconds between two checks of a walker's progress. */
const CHECK_INTERVAL = 0.9;
/** Distance in metres that counts as progress between two checks. */
const MIN_PROGRESS = 0.25;

// --- planning, for one walker at a time ---

/** Maximum number of cells that all searches together visit in a frame. */
const CELLS_PER_FRAME = 2500;

/** The current search, and the walker that waits for the next one. */
const queue = {
  /** the walker whose path is being searched */
  w: null as Walker | null,
  /** number of that search */
  n: -1,
  /** whether it already allows narrow gaps */
  tight: false,
  /** number of cells that may still be visited in this frame */
  left: CELLS_PER_FRAME,
  /** the first walker that has had to wait since `w` last asked */
  next: null as Walker | null,
  /** `game.time` when that walker asked */
  since: 0,
};
/** Seconds after which another walker may replace the one that waits, which may have stopped asking. */
const WAITING_TIMEOUT = 0.2;

/** Returns true if the walker may search now. */
function takeTurn(walker: Walker): boolean {
  // the walker that searches clears `next` each time it asks; a walker that finds itself there may take over
  if (queue.w && queue.w !== walker && queue.next !== walker) {
    const isGone = !queue.next || game.time - queue.since > WAITING_TIMEOUT;
    if (isGone) set(queue, { next: walker, since: game.time });
    return false;
  }
  if (queue.w === walker) queue.left = CELLS_PER_FRAME;
  else set(queue, { w: walker, n: -1, tight: false });
  queue.next = null;
  return true;
}

/**
 * Searches a path. Returns null if there is none, and undefined until the search has finished, which can take several
 * frames.
 */
function searchPath(
  walker: Walker,
  x: number,
  z: number,
  arrive: number,
): Route | null | undefined {
  if (!takeTurn(walker)) return undefined;
  while (queue.left > 0) {
    if (queue.n !== currentSearch.n)
      queue.n = beginSearch(walker.pos.x, walker.pos.z, x, z, arrive, queue.tight);
    const before = currentSearch.seen;
    const route = continueSearch(queue.left);
    queue.left -= 1 + currentSearch.seen - before;
    if (route === undefined) return undefined;
    if (route || queue.tight) {
      queue.w = null;
      return route;
    }
    queue.tight = true;
    queue.n = -1;
  }
  return undefined;
}

/** Plans a path, and stores it in `walker.nav`. Returns false until the search has finished. */
export function navPlan(walker: Walker, x: number, z: number, arrive: number): boolean {
  const route = searchPath(walker, x, z, Math.max(0.45, arrive));
  if (route === undefined) return false;
  const oldPlan = walker.nav;
  const isRetry = oldPlan && (oldPlan.again || !(oldPlan.pts || route));
  walker.nav = {
    gx: x,
    gz: z,
    pts: route?.pts ?? null,
    i: route && !route.aside && route.pts.length > 1 ? 1 : 0,
    t: game.time,
    tight: queue.tight && route !== null,
    tries: isRetry ? oldPlan.tries + 1 : 0,
    chk: CHECK_INTERVAL,
    lastD: 99,
    stuck: 0,
  };
  return true;
}

// --- walking ---

/**
 * True if the path should be planned again: the goal has moved, the walker was stuck, or a failed plan is worth another
 * try.
 */
function isOutdated({ gx, gz, t, pts, again }: NavState, x: number, z: number, arrive: number) {
  const age = game.time - t;
  const moved = Math.hypot(x - gx, z - gz) > Math.max(0.6, 0.6 * arrive);
  return again || (moved && age > 0.4) || (!pts && age > 3);
}

/**
 * Moves a walker for one frame along a path to (x, z), which is planned as needed. Returns "ok" within `arrive` metres
 * of that point, and "fail" if there is no path. Clear `walker.nav` to change the goal at once.
 */
export function navGo(
  walker: Walker,
  x: number,
  z: number,
  arrive: number,
  dt: number,
  speed: number,
): 'ok' | 'walk' | 'fail' {
  if (!walker.nav || isOutdated(walker.nav, x, z, arrive)) {
    const ready = navPlan(walker, x, z, arrive);
    if (!ready && (!walker.nav || walker.nav.again)) return 'walk';
  }
  const nav = walker.nav as NavState;
  const left = Math.hypot(x - walker.pos.x, z - walker.pos.z);
  if (!nav.pts) {
    if (left <= arrive) return 'ok';
    navStepTo(walker, x, z, dt, speed);
    return nav.tries > 2 ? 'fail' : 'walk';
  }

  const end = nav.pts.length - 1;
  const isLast = nav.i >= end;
  if (isLast && left <= arrive) return 'ok';
  const point = nav.pts[Math.min(nav.i, end)] as Pos;
  const distance = Math.hypot(point.x - walker.pos.x, point.z - walker.pos.z);
  if (distance < (isLast || nav.tight ? 0.12 : 0.35)) {
    if (!isLast) {
      nav.i++;
      nav.chk = CHECK_INTERVAL;
      nav.lastD = 99;
    } else if (left <= arrive + 0.35) return 'ok';
    else walker.nav = null;
    return 'walk';
  }
  navStepTo(walker, point.x, point.z, dt, speed);
  nav.chk -= dt;
  return nav.chk <= 0 && isStuckForGood(nav, distance) ? 'fail' : 'walk';
}

/** Checks the progress towards the next point. Returns true if another attempt is pointless. */
function isStuckForGood(nav: NavState, distance: number): boolean {
  nav.stuck = nav.lastD - distance < MIN_PROGRESS ? nav.stuck + 1 : 0;
  nav.lastD = distance;
  nav.chk = CHECK_INTERVAL;
  if (nav.stuck < 2) return false;
  nav.again = true;
  updateGrid(true);
  return nav.tries >= 4;
}

/** Moves a walker one step straight towards a point, and pushes it out of obstacles. */
export function navStepTo(walker: Walker, x: number, z: number, dt: number, speed: number): void {
  const dx = x - walker.pos.x;
  const dz = z - walker.pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance < 0.0001) return;
  const step = Math.min(distance, speed * dt * (onPath(walker.pos.x, walker.pos.z) ? 1.35 : 1));
  walker.pos.x += (dx / distance) * step;
  walker.pos.z += (dz / distance) * step;
  resolveObstacles(walker.pos, walker.nav?.tight ? NAV_R_TIGHT : NAV_R);
  clampWorld(walker.pos);
  walker.yaw = lerpAngle(walker.yaw, Math.atan2(dx, dz), damp(10, dt));
  walker.moving = Math.max(walker.moving, speed > 1.6 ? 1 : 0.6);
}
