import { game } from '../../engine/core/game';
import { clamp, damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { pick } from '../../engine/core/random';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { fenceWays } from '../../engine/world/gates';
import { CELL, distanceToRect, isOwned } from '../../engine/world/land';
import { fenceBeast } from '../../farm/haunts/behaviour';
import type { Slime } from '../../farm/haunts/haunt';
import { kindName } from '../../farm/haunts/kinds';
import { fenceSleep } from '../../farm/haunts/spawning';
import { showNews } from '../../farm/news';
import { distanceToPlayer } from '../../farm/player';
import { addPuff } from '../../farm/smoke';
import { playSoundsAt } from '../../farm/spatial-sound';
import { damagePiece, throwChips } from './damage';
import { fence, setHp } from './fence';
import { penBiteTarget } from './pens';
import { type FencePiece, isBlocking } from './piece';
import { BLOW_HEARING_DISTANCE, fenceThock } from './sounds';

/** Damage that each kind of haunt (creature of the night) does to a fence per second. Kinds that aren't listed do 1. */
export const FENCE_DPS: Record<string, number> = {
  comum: 1,
  rapida: 0.8,
  grande: 2.5,
  mini: 0.5,
  rainha: 6,
};

/** Duration of a haunt's blow on the fence, in seconds. */
const FENCE_HIT = 0.75;
/** Progress of a blow, from 0 to 1, at which it hits the fence. */
const FENCE_IMPACT = 0.68;
/** Reach of a blow beyond the haunt's body, in metres. */
const ARM_REACH = 0.3;
/** Minimum interval between two warnings that the fence is being attacked, in seconds. */
const WARNING_INTERVAL = 25;
const lastWarning = { time: -99 };

/**
 * Returns the distance in metres from an x or z coordinate to the nearest border between two cells of land. The farm's
 * fence runs only along such borders.
 */
const distanceToCellBorder = (coordinate: number) => {
  const cellCoordinate = coordinate / CELL - 0.5;
  return CELL * Math.abs(cellCoordinate - Math.round(cellCoordinate));
};

/** Returns the nearest piece of fence that the haunt can hit from where it stands. */
function findPieceInReach(pos: Pos, reach: number): FencePiece | null {
  let nearestPiece: FencePiece | null = null;
  let nearestDistance = reach;
  for (const pieces of [fence.boundaryPieces, fence.openings]) {
    for (const piece of pieces) {
      if (Math.abs(piece.x - pos.x) > 4 || Math.abs(piece.z - pos.z) > 4 || !isBlocking(piece))
        continue;
      const distance = distanceToRect(pos, piece.obs);
      if (distance >= nearestDistance) continue;
      nearestDistance = distance;
      nearestPiece = piece;
    }
  }
  return nearestPiece;
}

/**
 * Returns the piece of the farm's fence that blocks the haunt's way to its goal. Returns null if no piece is within the
 * haunt's reach, if the goal is on the same side of the fence, or if the fence has an opening anywhere.
 */
function findBlockingPiece({ pos, def, bite: attackedFence }: Slime, goal: Pos): FencePiece | null {
  if (fenceWays().length) return null;
  const reach = 0.5 * def.scale + ARM_REACH;
  // Most haunts are far from any border between cells, where a fence could be. They need no search, which saves time.
  if (Math.min(distanceToCellBorder(pos.x), distanceToCellBorder(pos.z)) > reach + 0.5) return null;
  const previousPiece = attackedFence as FencePiece | null;
  const canKeepPiece = previousPiece && previousPiece.kind !== 'pen' && isBlocking(previousPiece);
  const piece =
    canKeepPiece && distanceToRect(pos, previousPiece.obs) < reach
      ? previousPiece
      : findPieceInReach(pos, reach);
  return piece && isOwned(pos.x, pos.z) !== isOwned(goal.x, goal.z) ? piece : null;
}

const goal = { x: 0, z: 0 };

fenceBeast.answer((haunt, dt, goalX, goalZ) => {
  goal.x = goalX;
  goal.z = goalZ;
  const isNewAttack = !haunt.bite;
  const piece = findBlockingPiece(haunt, goal) ?? penBiteTarget(haunt, dt, goal);
  haunt.bite = piece;
  if (!piece) return;
  const { pos } = haunt;
  const x = clamp(pos.x, Math.min(piece.startX, piece.endX), Math.max(piece.startX, piece.endX));
  const z = clamp(pos.z, Math.min(piece.startZ, piece.endZ), Math.max(piece.startZ, piece.endZ));
  haunt.yaw = lerpAngle(haunt.yaw, Math.atan2(x - pos.x, z - pos.z), damp(8, dt));
  if (isNewAttack) {
    haunt.fenceHitProgress = 0.05;
    if (Math.abs(game.time - lastWarning.time) > WARNING_INTERVAL) {
      lastWarning.time = game.time;
      showNews(`${kindName(haunt.def)} está batendo na cerca!`);
    }
  }
  const previousProgress = haunt.fenceHitProgress;
  haunt.fenceHitProgress = (previousProgress + dt / FENCE_HIT) % 1;
  if (
    previousProgress < FENCE_IMPACT &&
    (haunt.fenceHitProgress >= FENCE_IMPACT || haunt.fenceHitProgress < previousProgress)
  )
    hitFence(haunt, piece, { x, z });
});

function hitFence({ kind, def }: Slime, piece: FencePiece, hitPos: Pos) {
  throwChips(piece, 7, 0.7, hitPos);
  addPuff(hitPos.x, 0.3, hitPos.z, 0.7);
  fenceThock(piece);
  playSoundsAt(hitPos, BLOW_HEARING_DISTANCE, () => sfx.ugh(def.isGhost));
  if (distanceToPlayer(hitPos) < 10) shake(0.05);
  damagePiece(piece, (FENCE_DPS[kind] ?? 1) * FENCE_HIT, def);
}

// --- nights that the player sleeps through ---

/** Damage that a haunt of ordinary strength does to the farm's fence in a night that the player sleeps through. */
const FENCE_SLEEP = 48;

/** True if every opening has a gate, open or closed, and nothing is broken. */
export const fenceClosed = () =>
  fence.openings.every(({ built: isBuilt, broken: isBroken }) => isBuilt && !isBroken) &&
  !fence.boundaryPieces.some(({ broken: isBroken }) => isBroken);

fenceSleep.answer((raidStrength) => {
  if (raidStrength <= 0 || !fence.boundaryPieces.length || !fenceClosed())
    return { left: raidStrength, brokenFencePieceCount: 0 };
  const piece = pick([...fence.boundaryPieces, ...fence.openings]);
  const remainingDamage = raidStrength * FENCE_SLEEP - piece.hp;
  setHp(piece, -remainingDamage);
  return remainingDamage < 0
    ? { left: 0, brokenFencePieceCount: 0, held: 1 }
    : { left: Math.floor(remainingDamage / FENCE_SLEEP), brokenFencePieceCount: 1 };
});
