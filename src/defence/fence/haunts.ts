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
import { playFrom } from '../../farm/hearing';
import { news } from '../../farm/news';
import { distanceToPlayer, inside } from '../../farm/player';
import { addPuff } from '../../farm/smoke';
import { damagePiece, throwChips } from './damage';
import { fence, setHp } from './fence';
import { penBiteTarget } from './pens';
import { distanceToBox, type FencePiece, isBlocking } from './piece';
import { fenceThock, HEARING_DISTANCE } from './sounds';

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
const ARM_REACH = 0.3;
/** Minimum interval between two warnings that the fence is being attacked, in seconds. */
const WARNING_INTERVAL = 25;
const lastWarning = { at: -99 };

/**
 * Returns the distance in metres to the nearest border between cells, the only places where the farm's fence can run.
 */
const distanceToBorder = (at: number) => {
  const cells = at / CELL - 0.5;
  return CELL * Math.abs(cells - Math.round(cells));
};

/** Returns the nearest piece that the haunt can hit from where it stands. */
function findPieceInReach({ x, z }: Pos, reach: number): FencePiece | null {
  let found: FencePiece | null = null;
  let best = reach;
  for (const list of [fence.secs, fence.doors]) {
    for (const piece of list) {
      if (Math.abs(piece.x - x) > 4 || Math.abs(piece.z - z) > 4 || !isBlocking(piece)) continue;
      const distance = distanceToBox(x, z, piece.obs);
      if (distance >= best) continue;
      best = distance;
      found = piece;
    }
  }
  return found;
}

/**
 * Returns the piece of the farm's fence that blocks the haunt's way to its goal, or null if it can get in through an
 * opening.
 */
function findBlockingPiece({ pos, K, bite }: Slime, goal: Pos): FencePiece | null {
  if (fenceWays().length) return null;
  const reach = 0.5 * K.scale + ARM_REACH;
  // quick exit: no fence can be near
  if (Math.min(distanceToBorder(pos.x), distanceToBorder(pos.z)) > reach + 0.5) return null;
  const before = bite as FencePiece | null;
  const same = before && before.kind !== 'pen' && isBlocking(before);
  const piece =
    same && distanceToBox(pos.x, pos.z, before.obs) < reach ? before : findPieceInReach(pos, reach);
  return piece && isOwned(pos.x, pos.z) !== isOwned(goal.x, goal.z) ? piece : null;
}

const goal = { x: 0, z: 0 };

fenceBeast.answer((haunt, dt, gx, gz) => {
  goal.x = gx;
  goal.z = gz;
  const began = !haunt.bite;
  const piece = findBlockingPiece(haunt, goal) ?? penBiteTarget(haunt, dt, goal);
  haunt.bite = piece;
  if (!piece) return;
  const { pos } = haunt;
  const x = clamp(pos.x, Math.min(piece.ax, piece.bx), Math.max(piece.ax, piece.bx));
  const z = clamp(pos.z, Math.min(piece.az, piece.bz), Math.max(piece.az, piece.bz));
  haunt.yaw = lerpAngle(haunt.yaw, Math.atan2(x - pos.x, z - pos.z), damp(8, dt));
  if (began) {
    haunt.hitPh = 0.05;
    if (Math.abs(game.time - lastWarning.at) > WARNING_INTERVAL) {
      lastWarning.at = game.time;
      news(`${kindName(haunt.K)} está batendo na cerca!`);
    }
  }
  const was = haunt.hitPh;
  haunt.hitPh = (was + dt / FENCE_HIT) % 1;
  if (was < FENCE_IMPACT && (haunt.hitPh >= FENCE_IMPACT || haunt.hitPh < was))
    hitFence(haunt, piece, { x, z });
});

function hitFence({ kind, K }: Slime, piece: FencePiece, at: Pos) {
  throwChips(piece, 7, 0.7, at);
  addPuff(at.x, 0.3, at.z, 0.7);
  fenceThock(piece);
  playFrom(at, HEARING_DISTANCE, () => sfx.ugh(K.ghost));
  if (!inside.indoors && distanceToPlayer(at) < 10) shake(0.05);
  damagePiece(piece, (FENCE_DPS[kind] ?? 1) * FENCE_HIT, K);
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
  const piece = pick([...fence.secs, ...fence.doors]);
  const beyond = threat * FENCE_SLEEP - piece.hp;
  setHp(piece, -beyond);
  return beyond < 0
    ? { left: 0, broke: 0, held: 1 }
    : { left: Math.floor(beyond / FENCE_SLEEP), broke: 1 };
});
