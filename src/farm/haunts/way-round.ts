import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { navPlan, type Walker } from '../nav/walk';
import type { Slime } from './haunt';

/** A path around an obstacle, for a haunt that found no way by turning aside. */
interface Guide extends Walker {
  /** it leads to a player */
  chases: boolean;
  /** the haunt's goal when the path was searched */
  x: number;
  z: number;
  /** shortest distance to the path's next point so far, in metres */
  best: number;
  /** `game.time` when the haunt was that close */
  since: number;
}

declare module './haunt' {
  interface Slime {
    guide?: Guide | undefined;
  }
}

/** Number of failed detours after which a haunt searches for a path. */
export const MAX_FAILED_DETOURS = 2;
/** Distance in metres at which the haunt has arrived: at a plant, an animal, or a player in a crowd. */
const ARRIVAL_DISTANCE = { crop: 0.6, animal: 1.5, person: 1.3 };
/** Distance in metres that a goal may move before the path is dropped. */
const MAX_GOAL_SHIFT = 2.5;
/** Distance in metres at which a point of the path counts as reached. */
const POINT_DISTANCE = 0.3;
/** The same for a haunt whose body is held back by an obstacle. */
const BLOCKED_POINT_DISTANCE = 0.9;
/** Seconds without progress after which a haunt counts as held back. */
const BLOCKED_TIME = 1;

/** Returns the extra metres that a haunt follows a player: a path around an obstacle first leads away from them. */
export const extraChaseDistance = ({ guide }: Slime) => (guide?.chases ? 8 : 0);

/**
 * Returns the next point of a path around an obstacle, such as a pond or a pen's fence; null if the haunt needs no
 * path. The path leads to `turn`, the next corner on the way to the haunt's goal (x, z).
 */
export function nextPathPoint(
  haunt: Slime,
  turn: Pos,
  x: number,
  z: number,
  isChasing: boolean,
): Pos | null {
  const { pos, round } = haunt;
  if (!haunt.guide && round.tries < MAX_FAILED_DETOURS) return null;
  const isLastTurn = turn.x === x && turn.z === z;
  const arriveWithin = isLastTurn
    ? ARRIVAL_DISTANCE[(!isChasing && haunt.goal?.kind) || 'person']
    : POINT_DISTANCE;
  if (Math.hypot(turn.x - pos.x, turn.z - pos.z) < arriveWithin) return dropPath(haunt);
  haunt.guide ??= {
    chases: isChasing,
    x,
    z,
    pos,
    yaw: 0,
    moving: 0,
    nav: null,
    best: Infinity,
    since: 0,
  };
  const { guide } = haunt;
  if (!guide.nav) {
    navPlan(guide, turn.x, turn.z, arriveWithin);
    guide.since = game.time;
  }
  const { nav } = guide;
  if (!nav) return null;
  if (!nav.pts) return giveUpGoal(haunt);
  if (Math.hypot(x - guide.x, z - guide.z) > MAX_GOAL_SHIFT) return dropPath(haunt);
  for (let point = nav.pts[nav.i]; point; point = nav.pts[++nav.i]) {
    const distance = Math.hypot(point.x - pos.x, point.z - pos.z);
    if (distance < guide.best - 0.1) set(guide, { best: distance, since: game.time });
    const isHeldBack = game.time - guide.since > BLOCKED_TIME;
    if (isHeldBack && distance > BLOCKED_POINT_DISTANCE) return giveUpGoal(haunt);
    if (distance > POINT_DISTANCE && !isHeldBack) return point;
    set(guide, { best: Infinity, since: game.time });
  }
  return dropPath(haunt);
}

/** Drops the path. */
function dropPath(haunt: Slime): null {
  haunt.guide = undefined;
  haunt.round.tries = 0;
  return null;
}

/** Drops a path that leads nowhere, and makes the haunt give up its goal at once. */
function giveUpGoal(haunt: Slime): null {
  haunt.bestD = 0;
  haunt.stuckT = Infinity;
  return dropPath(haunt);
}
