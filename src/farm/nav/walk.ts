import { game } from '../../engine/core/game';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { resolveObstacles } from '../../engine/world/colliders';
import { clampWorld } from '../../engine/world/sea';
import { onPath } from '../walking';
import { NAV_TIGHT, updateGrid } from './grid';
import { beginSearch, continueSearch, currentSearch, type Route } from './search';

/** A path that a walker follows. Modules that move walkers may add fields of their own. */
export interface NavState {
  /** x of the goal for which the path was planned */
  goalX: number;
  /** z of that goal */
  goalZ: number;
  /** the points of the path; null if there is none */
  points: Pos[] | null;
  /** index in `points` of the point that the walker is heading for */
  nextIndex: number;
  /** `game.time` when the path was planned */
  planTime: number;
  /** true if the path leads through narrow gaps, where the walker's body counts as slimmer */
  usesNarrowGaps: boolean;
  /** how many times in a row the path was planned again because the walker was stuck or no path was found */
  retryCount: number;
  /** seconds until the next check of the walker's progress */
  progressCheckDelay: number;
  /** distance to the next point at the last check, in metres */
  lastCheckedDistance: number;
  /** number of checks in a row without progress */
  stuckCheckCount: number;
  /** true if the walker was stuck, so that the path has to be planned again */
  mustReplan?: boolean;
}

/** Anything that finds its own path, such as a worker. */
export interface Walker {
  pos: Pos;
  yaw: number;
  /**
   * how far the legs swing, from 0 (standing still) to 1; the module that owns the walker sets it to 0 in each frame,
   * before it moves the walker
   */
  walkAnimationStrength: number;
  plannedPath: NavState | null;
}

/**
 * Radius of a walker's body for collisions, in metres. Paths are planned for a wider one, to avoid scraping corners.
 */
const NAV_R = 0.3;
/** Radius of a walker's body on paths through narrow gaps, in metres. */
const BODY_RADIUS_IN_GAPS = NAV_TIGHT - 0.02;
/** Seconds between two checks of a walker's progress. */
const PROGRESS_CHECK_INTERVAL = 0.9;
/** Distance in metres that counts as progress between two checks. */
const MIN_PROGRESS = 0.25;

// --- planning, for one walker at a time ---

/** Maximum number of grid cells that all path searches together visit in a frame. */
const CELLS_PER_FRAME = 2500;

/** The current path search, and the walker that waits for the next one. */
const searchQueue = {
  /** the walker whose path is being searched */
  searchingWalker: null as Walker | null,
  /** `searchId` of the search for `searchingWalker` */
  searchId: -1,
  /** true if that search already allows narrow gaps */
  allowsNarrowGaps: false,
  /** number of cells that may still be visited in this frame */
  remainingCellCount: CELLS_PER_FRAME,
  /** the walker who takes over once `searchingWalker` no longer needs a path */
  waitingWalker: null as Walker | null,
  /** `game.time` when that walker last asked for its path */
  waitingSince: 0,
};
/** Seconds after which another walker may replace the waiting one, which may no longer need a path. */
const WAITING_TIMEOUT = 0.2;

/** Returns true if it is the walker's turn to search for a path. */
function tryToTakeTurn(walker: Walker): boolean {
  // As long as the searching walker needs its path, it clears `waitingWalker` in each frame. If this walker is still
  // stored there, the other one no longer needs a path, and this one takes over.
  if (
    searchQueue.searchingWalker &&
    searchQueue.searchingWalker !== walker &&
    searchQueue.waitingWalker !== walker
  ) {
    const isWaitingPlaceFree =
      !searchQueue.waitingWalker || game.time - searchQueue.waitingSince > WAITING_TIMEOUT;
    if (isWaitingPlaceFree)
      setFields(searchQueue, { waitingWalker: walker, waitingSince: game.time });
    return false;
  }
  if (searchQueue.searchingWalker === walker) searchQueue.remainingCellCount = CELLS_PER_FRAME;
  else setFields(searchQueue, { searchingWalker: walker, searchId: -1, allowsNarrowGaps: false });
  searchQueue.waitingWalker = null;
  return true;
}

/**
 * Searches for a path. Returns null if there is none, and undefined until the search has finished, which can take
 * several frames.
 */
function searchPath(
  walker: Walker,
  x: number,
  z: number,
  arrivalDistance: number,
): Route | null | undefined {
  if (!tryToTakeTurn(walker)) return undefined;
  while (searchQueue.remainingCellCount > 0) {
    if (searchQueue.searchId !== currentSearch.searchId)
      searchQueue.searchId = beginSearch(
        walker.pos.x,
        walker.pos.z,
        x,
        z,
        arrivalDistance,
        searchQueue.allowsNarrowGaps,
      );
    const visitedBefore = currentSearch.visitedCount;
    const route = continueSearch(searchQueue.remainingCellCount);
    searchQueue.remainingCellCount -= 1 + currentSearch.visitedCount - visitedBefore;
    if (route === undefined) return undefined;
    if (route || searchQueue.allowsNarrowGaps) {
      searchQueue.searchingWalker = null;
      return route;
    }
    searchQueue.allowsNarrowGaps = true;
    searchQueue.searchId = -1;
  }
  return undefined;
}

/** Plans a path, and stores it in `walker.plannedPath`. Returns false until the search has finished. */
export function navPlan(walker: Walker, x: number, z: number, arrivalDistance: number): boolean {
  const route = searchPath(walker, x, z, Math.max(0.45, arrivalDistance));
  if (route === undefined) return false;
  const oldPlan = walker.plannedPath;
  const isRetry = oldPlan && (oldPlan.mustReplan || !(oldPlan.points || route));
  walker.plannedPath = {
    goalX: x,
    goalZ: z,
    points: route?.points ?? null,
    nextIndex: route && !route.startsBesideWalker && route.points.length > 1 ? 1 : 0,
    planTime: game.time,
    usesNarrowGaps: searchQueue.allowsNarrowGaps && route !== null,
    retryCount: isRetry ? oldPlan.retryCount + 1 : 0,
    progressCheckDelay: PROGRESS_CHECK_INTERVAL,
    lastCheckedDistance: 99,
    stuckCheckCount: 0,
  };
  return true;
}

// --- walking ---

/**
 * True if the path should be planned again: the goal has moved, the walker was stuck, or a failed plan is worth another
 * try.
 */
function isPathOutdated(
  { goalX, goalZ, planTime, points, mustReplan }: NavState,
  x: number,
  z: number,
  arrivalDistance: number,
) {
  const age = game.time - planTime;
  const hasGoalMoved = Math.hypot(x - goalX, z - goalZ) > Math.max(0.6, 0.6 * arrivalDistance);
  return mustReplan || (hasGoalMoved && age > 0.4) || (!points && age > 3);
}

/**
 * Moves a walker for one frame along a path to (x, z), which is planned as needed. Returns "ok" within
 * `arrivalDistance` metres of that point, and "fail" if there is no path. To change the goal at once, set
 * `walker.plannedPath` to null.
 */
export function navGo(
  walker: Walker,
  x: number,
  z: number,
  arrivalDistance: number,
  dt: number,
  speed: number,
): 'ok' | 'walk' | 'fail' {
  if (!walker.plannedPath || isPathOutdated(walker.plannedPath, x, z, arrivalDistance)) {
    const isPlanned = navPlan(walker, x, z, arrivalDistance);
    if (!isPlanned && (!walker.plannedPath || walker.plannedPath.mustReplan)) return 'walk';
  }
  const plannedPath = walker.plannedPath as NavState;
  const distanceToGoal = Math.hypot(x - walker.pos.x, z - walker.pos.z);
  if (!plannedPath.points) {
    if (distanceToGoal <= arrivalDistance) return 'ok';
    navStepTo(walker, x, z, dt, speed);
    return plannedPath.retryCount > 2 ? 'fail' : 'walk';
  }

  const lastIndex = plannedPath.points.length - 1;
  const isLast = plannedPath.nextIndex >= lastIndex;
  if (isLast && distanceToGoal <= arrivalDistance) return 'ok';
  const point = plannedPath.points[Math.min(plannedPath.nextIndex, lastIndex)] as Pos;
  const distance = Math.hypot(point.x - walker.pos.x, point.z - walker.pos.z);
  if (distance < (isLast || plannedPath.usesNarrowGaps ? 0.12 : 0.35)) {
    if (!isLast) {
      plannedPath.nextIndex++;
      plannedPath.progressCheckDelay = PROGRESS_CHECK_INTERVAL;
      plannedPath.lastCheckedDistance = 99;
    } else if (distanceToGoal <= arrivalDistance + 0.35) return 'ok';
    else walker.plannedPath = null;
    return 'walk';
  }
  navStepTo(walker, point.x, point.z, dt, speed);
  plannedPath.progressCheckDelay -= dt;
  return plannedPath.progressCheckDelay <= 0 && checkIfStuckForGood(plannedPath, distance)
    ? 'fail'
    : 'walk';
}

/**
 * Checks whether the walker has come closer to the next point. After two checks in a row without progress, has the path
 * planned again. Returns true if several new paths have already failed to help.
 */
function checkIfStuckForGood(plannedPath: NavState, distance: number): boolean {
  plannedPath.stuckCheckCount =
    plannedPath.lastCheckedDistance - distance < MIN_PROGRESS ? plannedPath.stuckCheckCount + 1 : 0;
  plannedPath.lastCheckedDistance = distance;
  plannedPath.progressCheckDelay = PROGRESS_CHECK_INTERVAL;
  if (plannedPath.stuckCheckCount < 2) return false;
  plannedPath.mustReplan = true;
  updateGrid(true);
  return plannedPath.retryCount >= 4;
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
  resolveObstacles(walker.pos, walker.plannedPath?.usesNarrowGaps ? BODY_RADIUS_IN_GAPS : NAV_R);
  clampWorld(walker.pos);
  walker.yaw = lerpAngle(walker.yaw, Math.atan2(dx, dz), damp(10, dt));
  walker.walkAnimationStrength = Math.max(walker.walkAnimationStrength, speed > 1.6 ? 1 : 0.6);
}
