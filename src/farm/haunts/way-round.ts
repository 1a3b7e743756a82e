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
export const VAIN = 2;
/** Distance in metres at which the haunt has arrived: at a plant, an animal, or a player in a crowd. */
const NEAR = { crop: 0.6, animal: 1.5, person: 1.3 };
/** Distance in metres that a goal may move before the path is dropped. */
const MOVED = 2.5;
/** Distance in metres at which a point of the path counts as reached. */
const THERE = 0.3;
/** The same for a haunt whose body is held back by an obstacle. */
const BESIDE = 0.9;
/** Seconds without progress after which a haunt counts as held back. */
const HELD = 1;

/** Returns the extra metres that a haunt follows a player: a path around an obstacle first leads away from them. */
export const followsFar = ({ guide }: Slime) => (guide?.chases ? 8 : 0);

/**
 * Returns the next point of a path around an obstacle, such as a pond or a pen's fence; null if the haunt needs no
 * path. The path leads to `turn`, the next corner on the way to the haunt's goal (x, z).
 */
export function wayRound(s: Slime, turn: Pos, x: number, z: number, chases: boolean): Pos | null {
  const { pos, round } = s;
  if (!s.guide && round.tries < VAIN) return null;
  const ends = turn.x === x && turn.z === z;
  const near = ends ? NEAR[(!chases && s.goal?.kind) || 'person'] : THERE;
  if (Math.hypot(turn.x - pos.x, turn.z - pos.z) < near) return leave(s);
  s.guide ??= { chases, x, z, pos, yaw: 0, moving: 0, nav: null, best: Infinity, since: 0 };
  const { guide } = s;
  if (!guide.nav) {
    navPlan(guide, turn.x, turn.z, near);
    guide.since = game.time;
  }
  const { nav } = guide;
  if (!nav) return null;
  if (!nav.pts) return giveUp(s);
  if (Math.hypot(x - guide.x, z - guide.z) > MOVED) return leave(s);
  for (let p = nav.pts[nav.i]; p; p = nav.pts[++nav.i]) {
    const d = Math.hypot(p.x - pos.x, p.z - pos.z);
    if (d < guide.best - 0.1) set(guide, { best: d, since: game.time });
    const held = game.time - guide.since > HELD;
    if (held && d > BESIDE) return giveUp(s);
    if (d > THERE && !held) return p;
    set(guide, { best: Infinity, since: game.time });
  }
  return leave(s);
}

/** Drops the path. */
function leave(s: Slime): null {
  s.guide = undefined;
  s.round.tries = 0;
  return null;
}

/** Drops a path that leads nowhere, and makes the haunt give up its goal at once. */
function giveUp(s: Slime): null {
  s.bestD = 0;
  s.stuckT = Infinity;
  return leave(s);
}
