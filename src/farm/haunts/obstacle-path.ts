import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { navPlan, type Walker } from '../nav/walk';
import type { Slime } from './haunt';

/** How a haunt (night creature) walks around an obstacle after its detours have failed: its path, and its progress. */
interface HauntNavigation extends Walker {
  /** true if the path leads to a player */
  leadsToPlayer: boolean;
  /** x of the haunt's goal when the path was searched */
  goalX: number;
  /** z of that goal */
  goalZ: number;
  /** shortest distance to the path's next point so far, in metres */
  shortestDistanceToPoint: number;
  /** `game.time` when the haunt last got closer to that point */
  lastProgressTime: number;
}

declare module './haunt' {
  interface Slime {
    /** set while the haunt follows a path around an obstacle */
    navigation?: HauntNavigation | undefined;
  }
}

/** Number of failed detours after which a haunt searches for a path. */
export const DETOURS_BEFORE_PATH_SEARCH = 2;
/** Distance in metres at which a haunt has arrived at its goal, by the kind of goal. */
const ARRIVAL_DISTANCE = { crop: 0.6, animal: 1.5, person: 1.3 };
/** Distance in metres that a goal may move before the path is dropped. */
const MAX_GOAL_SHIFT = 2.5;
/** Distance in metres at which a point of the path counts as reached. */
const POINT_REACHED_DISTANCE = 0.3;
/** Distance in metres at which a point counts as reached if an obstacle holds the haunt back. */
const BLOCKED_POINT_REACHED_DISTANCE = 0.9;
/** Seconds without progress after which a haunt counts as held back. */
const BLOCKED_TIME = 1;

/**
 * Returns how much farther than `aggroDistance` a haunt chases a player, in metres. The path to the player may first
 * lead away from them.
 */
export const extraChaseDistance = ({ navigation }: Slime) => (navigation?.leadsToPlayer ? 8 : 0);

/**
 * Returns the next point of a path around an obstacle, such as a pond or a pen's fence; null if the haunt needs no
 * path. The path leads to `nextCorner`, the next corner on the way to the haunt's goal (x, z).
 */
export function nextPathPoint(
  haunt: Slime,
  nextCorner: Pos,
  x: number,
  z: number,
  isChasing: boolean,
): Pos | null {
  const { pos, detour } = haunt;
  if (!haunt.navigation && detour.count < DETOURS_BEFORE_PATH_SEARCH) return null;
  const isLastCorner = nextCorner.x === x && nextCorner.z === z;
  const arrivalDistance = isLastCorner
    ? ARRIVAL_DISTANCE[(!isChasing && haunt.goal?.kind) || 'person']
    : POINT_REACHED_DISTANCE;
  if (Math.hypot(nextCorner.x - pos.x, nextCorner.z - pos.z) < arrivalDistance)
    return dropPath(haunt);
  haunt.navigation ??= {
    leadsToPlayer: isChasing,
    goalX: x,
    goalZ: z,
    pos,
    yaw: 0,
    walkAnimationStrength: 0,
    plannedPath: null,
    shortestDistanceToPoint: Infinity,
    lastProgressTime: 0,
  };
  const { navigation } = haunt;
  if (!navigation.plannedPath) {
    navPlan(navigation, nextCorner.x, nextCorner.z, arrivalDistance);
    navigation.lastProgressTime = game.time;
  }
  const { plannedPath } = navigation;
  if (!plannedPath) return null;
  if (!plannedPath.points) return giveUpGoal(haunt);
  if (Math.hypot(x - navigation.goalX, z - navigation.goalZ) > MAX_GOAL_SHIFT)
    return dropPath(haunt);
  for (
    let point = plannedPath.points[plannedPath.nextIndex];
    point;
    point = plannedPath.points[++plannedPath.nextIndex]
  ) {
    const distance = Math.hypot(point.x - pos.x, point.z - pos.z);
    if (distance < navigation.shortestDistanceToPoint - 0.1)
      setFields(navigation, { shortestDistanceToPoint: distance, lastProgressTime: game.time });
    const isHeldBack = game.time - navigation.lastProgressTime > BLOCKED_TIME;
    if (isHeldBack && distance > BLOCKED_POINT_REACHED_DISTANCE) return giveUpGoal(haunt);
    if (distance > POINT_REACHED_DISTANCE && !isHeldBack) return point;
    setFields(navigation, { shortestDistanceToPoint: Infinity, lastProgressTime: game.time });
  }
  return dropPath(haunt);
}

/** Makes the haunt stop following its path. */
function dropPath(haunt: Slime): null {
  haunt.navigation = undefined;
  haunt.detour.count = 0;
  return null;
}

/** Drops a path that leads nowhere, and makes the haunt give up its goal at once. */
function giveUpGoal(haunt: Slime): null {
  haunt.shortestDistanceLeft = 0;
  haunt.stuckTime = Infinity;
  return dropPath(haunt);
}
