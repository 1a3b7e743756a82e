import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { playerEffect } from '../engine/core/shown';
import { sfx } from '../engine/sound/sfx';
import { buffOn } from './buffs';
import { toolOf } from './items';
import { inside, PUSH_DAMPING, player } from './player';
import { toolReady, toolSpeed } from './tools';

/** Returns the position of the nearest target for the sword within a distance in metres, or null. */
export const nearestFoe = hook((_x: number, _z: number, _within: number): Pos | null => null);

/** Takes meat from a killed deer next to the player. Returns true if there was one. */
export const tryButcherNear = hook((): boolean => false);

/** Applies a sword stroke: its number within a combo, and whether it is a spin that hits all around. */
export const swordHit = hook((_combo?: number, _spin?: boolean): void => {});

/** Share of an action's duration after which the tool hits, 0 to 1. */
export const IMPACT = 0.58;
/** Share of a sword stroke's duration after which it hits, 0 to 1. */
const SWORD_IMPACT = 0.45;
/** Share of an action's duration after which a tool swings down and its sound plays. */
const SWISH_START = 0.46;

/** False while the host acts for a guest whose previous action hasn't ended yet. */
export const canStartAct = hook((): boolean => true);

/** Duration of an action without a tool, in seconds. */
const BARE_HAND_TIME = 0.32;

/** Returns how long one use of a tool takes the player now, in seconds. */
export function actTime(kind: string): number {
  const duration = toolOf(kind)?.sec ?? BARE_HAND_TIME;
  const baseDuration = typeof duration === 'number' ? duration : duration();
  return baseDuration * toolSpeed(kind) * (buffOn('trabalho') && kind !== 'espada' ? 0.6 : 1);
}

/** Turns the player towards a point. Does nothing if the player stands on it. */
export function turnPlayerTo(x: number, z: number): void {
  const dx = x - player.pos.x;
  const dz = z - player.pos.z;
  if (Math.hypot(dx, dz) > 0.05) player.targetYaw = Math.atan2(dx, dz);
}

/** Pushes the player towards a point that the tool can't reach. */
function stepIntoReach(arm: number, x: number, z: number) {
  const { pos, kb } = player;
  const far = Math.hypot(x - pos.x, z - pos.z);
  const speed = (PUSH_DAMPING * (far - arm)) / far;
  // not while the player walks: a guest's device runs this late, after the host's answer, and would pull the guest back
  if (far > arm && player.moveAmt < 0.15) kb.set((x - pos.x) * speed, 0, (z - pos.z) * speed);
}

/** Starts using a tool, facing the given point if there is one. Replaces the current action. */
export const startAct = playerEffect('act', (kind: string, tx?: number, tz?: number): void => {
  if (tx !== undefined && tz !== undefined) {
    turnPlayerTo(tx, tz);
    stepIntoReach(toolOf(kind)?.reach ?? Number.POSITIVE_INFINITY, tx, tz);
  }
  player.act = { kind, t: 0, dur: actTime(kind), hit: false };
});

/** Runs `fn` when the tool of the current action hits, or immediately if there is no action. */
export const onImpact = hook((fn: () => void): void => {
  if (player.act) player.act.fn = fn;
  else fn();
});

/** Advances the current action. Its impact may end it or start another one, so that is checked again. */
export function updateAct(dt: number): void {
  const { act } = player;
  if (!act) return;
  act.t += dt;
  const done = act.t / act.dur;

  if (act.kind === 'espada' && !act.hit && done > SWORD_IMPACT) {
    act.hit = true;
    swordHit();
  }
  if (!act.swung && done > SWISH_START && toolOf(act.kind)?.swish) {
    act.swung = true;
    sfx.swing();
  }
  if (act.fn && done >= IMPACT && player.act === act) {
    const land = act.fn;
    act.fn = undefined;
    land();
  }
  if (player.act === act && done >= 1) player.act = null;
}

/** Distance in metres from which a sword stroke leaps at an enemy. */
export const LEAP_DISTANCE = 4.6;

/** Returns the nearest enemy within a distance, or null. By default it is close enough to draw the sword. */
export const foeNear = (within = 3.4) =>
  inside.indoors ? null : nearestFoe(player.pos.x, player.pos.z, within);

/** Starts one sword stroke, towards an enemy if one is given. */
export const strikeWithSword = hook((near: Pos | null): void => {
  startAct('espada', near?.x, near?.z);
  sfx.swing();
});

/** Handles the attack key: strikes with the sword, or butchers a killed deer if no enemy is near. */
export const attack = hook((near = foeNear()): void => {
  if (game.state !== 'playing' || player.act || inside.indoors || !toolReady('espada')) return;
  if (near || !tryButcherNear()) strikeWithSword(near);
});
