import { game } from '../../engine/core/game';
import { clamp, damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { pick } from '../../engine/core/random';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { fenceWays } from '../../engine/world/gates';
import { CELL, isOwned } from '../../engine/world/land';
import { fenceBeast } from '../../farm/haunts/behaviour';
import { fenceSleep } from '../../farm/haunts/coming';
import type { Slime } from '../../farm/haunts/haunt';
import { kindName } from '../../farm/haunts/kinds';
import { soundsFrom } from '../../farm/hearing';
import { news } from '../../farm/news';
import { inside, toPlayer } from '../../farm/player';
import { addPuff } from '../../farm/smoke';
import { chips, hurtPiece } from './damage';
import { fence, setHp } from './fence';
import { penBiteTarget } from './pens';
import { blocks, type FencePiece, toBox } from './piece';
import { fenceThock, HEARD } from './sounds';

/** Damage to a fence per second, by kind of haunt. Kinds without a row do 1. */
export const FENCE_DPS: Record<string, number> = {
  comum: 1,
  rapida: 0.8,
  grande: 2.5,
  mini: 0.5,
  rainha: 6,
};

/** Duration of one blow in seconds, and the share of it after which the blow lands. */
const FENCE_HIT = 0.75;
const FENCE_IMPACT = 0.68;
/** Reach of a blow beyond the haunt's body, in metres. */
const ARM = 0.3;
/** Minimum interval between two warnings that the fence is being attacked, in seconds. */
const QUIET = 25;
const warned = { at: -99 };

/**
 * Returns the distance in metres to the nearest border between cells, the only places where the farm's fence can run.
 */
const toLine = (at: number) => {
  const cells = at / CELL - 0.5;
  return CELL * Math.abs(cells - Math.round(cells));
};

/** Returns the nearest piece that the haunt can hit from where it stands. */
function inReach({ x, z }: Pos, reach: number): FencePiece | null {
  let found: FencePiece | null = null;
  let best = reach;
  for (const list of [fence.secs, fence.doors]) {
    for (const p of list) {
      if (Math.abs(p.x - x) > 4 || Math.abs(p.z - z) > 4 || !blocks(p)) continue;
      const d = toBox(x, z, p.obs);
      if (d >= best) continue;
      best = d;
      found = p;
    }
  }
  return found;
}

/**
 * Returns the piece of the farm's fence that blocks the haunt's way to its goal, or null if it can get in through an
 * opening.
 */
function sideTarget({ pos, K, bite }: Slime, goal: Pos): FencePiece | null {
  if (fenceWays().length) return null;
  const reach = 0.5 * K.scale + ARM;
  // quick exit: no fence can be near
  if (Math.min(toLine(pos.x), toLine(pos.z)) > reach + 0.5) return null;
  const before = bite as FencePiece | null;
  const same = before && before.kind !== 'pen' && blocks(before);
  const p = same && toBox(pos.x, pos.z, before.obs) < reach ? before : inReach(pos, reach);
  return p && isOwned(pos.x, pos.z) !== isOwned(goal.x, goal.z) ? p : null;
}

const goal = { x: 0, z: 0 };

fenceBeast.answer((s, dt, gx, gz) => {
  goal.x = gx;
  goal.z = gz;
  const began = !s.bite;
  const p = sideTarget(s, goal) ?? penBiteTarget(s, dt, goal);
  s.bite = p;
  if (!p) return;
  const { pos } = s;
  const x = clamp(pos.x, Math.min(p.ax, p.bx), Math.max(p.ax, p.bx));
  const z = clamp(pos.z, Math.min(p.az, p.bz), Math.max(p.az, p.bz));
  s.yaw = lerpAngle(s.yaw, Math.atan2(x - pos.x, z - pos.z), damp(8, dt));
  if (began) {
    s.hitPh = 0.05;
    if (Math.abs(game.time - warned.at) > QUIET) {
      warned.at = game.time;
      news(`${kindName(s.K)} está batendo na cerca!`);
    }
  }
  const was = s.hitPh;
  s.hitPh = (was + dt / FENCE_HIT) % 1;
  if (was < FENCE_IMPACT && (s.hitPh >= FENCE_IMPACT || s.hitPh < was)) strike(s, p, { x, z });
});

function strike({ kind, K }: Slime, p: FencePiece, at: Pos) {
  chips(p, 7, 0.7, at);
  addPuff(at.x, 0.3, at.z, 0.7);
  fenceThock(p);
  soundsFrom(at, HEARD, () => sfx.ugh(K.ghost));
  if (!inside.indoors && toPlayer(at) < 10) shake(0.05);
  hurtPiece(p, (FENCE_DPS[kind] ?? 1) * FENCE_HIT, K);
}

// --- nights that the player sleeps through ---

/** Damage that each haunt does to a closed fence until morning. */
const FENCE_SLEEP = 48;

/** True if every opening has a gate, open or closed, and nothing is broken. */
export const fenceClosed = () =>
  fence.doors.every(({ built, broken }) => built && !broken) &&
  !fence.secs.some(({ broken }) => broken);

fenceSleep.answer((threat) => {
  if (threat <= 0 || !fence.secs.length || !fenceClosed()) return { left: threat, broke: 0 };
  const p = pick([...fence.secs, ...fence.doors]);
  const beyond = threat * FENCE_SLEEP - p.hp;
  setHp(p, -beyond);
  return beyond < 0
    ? { left: 0, broke: 0, held: 1 }
    : { left: Math.floor(beyond / FENCE_SLEEP), broke: 1 };
});
