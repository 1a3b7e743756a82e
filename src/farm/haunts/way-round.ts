import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { navPlan, type Walker } from '../nav/walk';
import type { Slime } from './haunt';

/** Whoever knows a way, for a haunt that going aside has not helped. */
interface Guide extends Walker {
  /** it leads to a person */
  chases: boolean;
  /** what it wanted when it asked */
  x: number;
  z: number;
  /** how near it has come to the next point, in metres, and `game.time` then */
  best: number;
  since: number;
}

declare module './haunt' {
  interface Slime {
    guide?: Guide | undefined;
  }
}

/** How often it has gone aside in vain before it looks for a way. */
export const VAIN = 2;
/** How near it must get, in metres, to eat, to bite, or to a person in a crowd. */
const NEAR = { crop: 0.6, animal: 1.5, person: 1.3 };
/** Metres by which a goal may move before it needs another. */
const MOVED = 2.5;
/** Metres to a point that count as there: as a rule, and where its body doesn't let it any nearer. */
const THERE = 0.3;
const BESIDE = 0.9;
/** Seconds without coming nearer. */
const HELD = 1;

/** Metres by which it follows a person farther than usual, since the way round leads away from him. */
export const followsFar = ({ guide }: Slime) => (guide?.chases ? 8 : 0);

/**
 * The next point of a way to where it turns next, or to (x, z), which it wants: out of a pen, around a
 * pond; null as long as it needs none.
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

function leave(s: Slime): null {
  s.guide = undefined;
  s.round.tries = 0;
  return null;
}

/** No way leads there: it looks for something else at once. */
function giveUp(s: Slime): null {
  s.bestD = 0;
  s.stuckT = Infinity;
  return leave(s);
}
