import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { effectForActingPlayer } from '../engine/core/player-effects';
import type { Pos } from '../engine/core/points';
import { sfx } from '../engine/sound/sfx';
import { buffOn } from './buffs';
import { toolDefOf } from './items';
import { inside, PUSH_DAMPING, player } from './player';
import { toolReady, toolSpeed } from './tools';

/**
 * Returns the position of the nearest target for the sword within a distance in metres, or null. Implemented by the
 * sword module.
 */
export const nearestFoeTo = hook(
  (_x: number, _z: number, _maxDistance: number): Pos | null => null,
);

/** Takes meat from a killed deer next to the player. Returns true if there was one. Implemented by the deer module. */
export const tryButcherNear = hook((): boolean => false);

/**
 * Applies a sword stroke. `_comboStep` is its number within a combo; with `_isSpin`, it hits all around the player.
 * Implemented by the sword module.
 */
export const swordHit = hook((_comboStep?: number, _isSpin?: boolean): void => {});

/** Share of an action's duration after which the tool hits, 0 to 1. */
export const IMPACT = 0.58;
/** Share of a sword stroke's duration after which it hits, 0 to 1. */
const SWORD_IMPACT_PROGRESS = 0.45;
/** Share of an action's duration after which the sound of the swinging tool plays, 0 to 1. */
const SWISH_PROGRESS = 0.46;

/** False while the host acts for a guest whose previous action hasn't ended yet. */
export const canStartAct = hook((): boolean => true);

/** Duration of an action without a tool, in seconds. */
const BARE_HAND_TIME = 0.32;

/**
 * Returns how long one use of a tool takes the player now, in seconds. Some dishes give the buff "trabalho", which
 * makes all tools but the sword faster for a while.
 */
export function actTime(tool: string): number {
  const duration = toolDefOf(tool)?.duration ?? BARE_HAND_TIME;
  const baseDuration = typeof duration === 'number' ? duration : duration();
  return baseDuration * toolSpeed(tool) * (buffOn('trabalho') && tool !== 'espada' ? 0.6 : 1);
}

/** Turns the player towards a point. Does nothing if the player stands on it. */
export function turnPlayerTo(x: number, z: number): void {
  const dx = x - player.pos.x;
  const dz = z - player.pos.z;
  if (Math.hypot(dx, dz) > 0.05) player.targetYaw = Math.atan2(dx, dz);
}

/** Pushes the player towards a point that is too far away for the tool. `reach` is the tool's reach in metres. */
function stepIntoReach(reach: number, x: number, z: number) {
  const { pos, pushVelocity } = player;
  const distance = Math.hypot(x - pos.x, z - pos.z);
  const speedPerMetre = (PUSH_DAMPING * (distance - reach)) / distance;
  // don't push a walking player. A guest's device runs this only after the host's answer: guests who have walked on by
  // then would be pulled back.
  if (distance > reach && player.walkAnimationStrength < 0.15)
    pushVelocity.set((x - pos.x) * speedPerMetre, 0, (z - pos.z) * speedPerMetre);
}

/** Starts using a tool, facing the given point if there is one. Replaces the current action. */
export const startAct = effectForActingPlayer(
  'act',
  (tool: string, targetX?: number, targetZ?: number): void => {
    if (targetX !== undefined && targetZ !== undefined) {
      turnPlayerTo(targetX, targetZ);
      stepIntoReach(toolDefOf(tool)?.reach ?? Number.POSITIVE_INFINITY, targetX, targetZ);
    }
    player.act = { toolKey: tool, elapsedTime: 0, duration: actTime(tool), hit: false };
  },
);

/** Runs `onHit` when the tool of the current action hits, or immediately if there is no action. */
export const onImpact = hook((onHit: () => void): void => {
  if (player.act) player.act.onHit = onHit;
  else onHit();
});

/** Advances the current action. `onHit` may end this action or start another, so `player.act` is checked again. */
export function updateAct(dt: number): void {
  const { act } = player;
  if (!act) return;
  act.elapsedTime += dt;
  const progress = act.elapsedTime / act.duration;

  if (act.toolKey === 'espada' && !act.hit && progress > SWORD_IMPACT_PROGRESS) {
    act.hit = true;
    swordHit();
  }
  if (!act.hasPlayedSwish && progress > SWISH_PROGRESS && toolDefOf(act.toolKey)?.hasSwish) {
    act.hasPlayedSwish = true;
    sfx.swing();
  }
  if (act.onHit && progress >= IMPACT && player.act === act) {
    const onHit = act.onHit;
    act.onHit = undefined;
    onHit();
  }
  if (player.act === act && progress >= 1) player.act = null;
}

/** Maximum distance in metres from which the player leaps at an enemy with a sword stroke. */
export const MAX_LEAP_DISTANCE = 4.6;

/** Returns the position of the nearest enemy within `maxDistance` metres, or null. */
export const foeNear = (maxDistance = 3.4) =>
  inside.isAwayFromFarm ? null : nearestFoeTo(player.pos.x, player.pos.z, maxDistance);

/** Starts one sword stroke, towards the position of an enemy if one is given. */
export const strikeWithSword = hook((target: Pos | null): void => {
  startAct('espada', target?.x, target?.z);
  sfx.swing();
});

/** Handles the attack key: strikes with the sword ("espada"), or butchers a killed deer if no enemy is near. */
export const attack = hook((target = foeNear()): void => {
  if (game.state !== 'playing' || player.act || inside.isAwayFromFarm || !toolReady('espada'))
    return;
  if (target || !tryButcherNear()) strikeWithSword(target);
});
