import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { shown } from '../engine/core/shown';
import { sfx } from '../engine/sound/sfx';
import { buffOn } from './buffs';
import { toolOf } from './items';
import { inside, PUSH_DAMP, player } from './player';
import { toolReady, toolSpeed } from './tools';

/** Where the nearest living thing stands that the sword can strike, if one is within so many metres. */
export const nearestFoe = hook((_x: number, _z: number, _within: number): Pos | null => null);

/** Takes meat from a felled deer close by; true when there was one. */
export const tryButcherNear = hook((): boolean => false);

/** A sword stroke lands: its number in a row of strokes, and whether it turns all around. */
export const swordHit = hook((_combo?: number, _spin?: boolean): void => {});

/** Share of an action after which the tool lands. */
export const IMPACT = 0.58;
/** Shares after which the sword strikes, and after which a tool begins to fall. */
const SWORD_LANDS = 0.45;
const FALLS = 0.46;

/** He can strike again: a friend's wishes may come sooner than his arms have done the last one. */
export const armsFree = hook((): boolean => true);

/** Seconds that the bare hand takes. */
const BARE = 0.32;

/** Seconds of one use of a tool by the farmer as he is now. */
export function actTime(kind: string): number {
  const sec = toolOf(kind)?.sec ?? BARE;
  const simple = typeof sec === 'number' ? sec : sec();
  return simple * toolSpeed(kind) * (buffOn('trabalho') && kind !== 'espada' ? 0.6 : 1);
}

/** Turns the farmer to a point; one under his feet leaves him as he stands. */
export function faceTo(x: number, z: number): void {
  const dx = x - player.pos.x;
  const dz = z - player.pos.z;
  if (Math.hypot(dx, dz) > 0.05) player.targetYaw = Math.atan2(dx, dz);
}

/** Takes the step that an arm is too short by. */
function stepUp(arm: number, x: number, z: number) {
  const { pos, kb } = player;
  const far = Math.hypot(x - pos.x, z - pos.z);
  const speed = (PUSH_DAMP * (far - arm)) / far;
  // who walks is on his way; a guest's answer comes late, and would pull him back
  if (far > arm && player.moveAmt < 0.15) kb.set((x - pos.x) * speed, 0, (z - pos.z) * speed);
}

/** Begins a use of a tool, toward a point if one is given, in place of the one that runs. */
export const startAct = shown('act', (kind: string, tx?: number, tz?: number): void => {
  if (tx !== undefined && tz !== undefined) {
    faceTo(tx, tz);
    stepUp(toolOf(kind)?.reach ?? Number.POSITIVE_INFINITY, tx, tz);
  }
  player.act = { kind, t: 0, dur: actTime(kind), hit: false };
});

/** Runs `fn` when the tool of the running action lands, or at once when none runs. */
export const onImpact = hook((fn: () => void): void => {
  if (player.act) player.act.fn = fn;
  else fn();
});

/** Moves the running action on. What lands may end it or begin another, which drops the rest. */
export function updateAct(dt: number): void {
  const { act } = player;
  if (!act) return;
  act.t += dt;
  const done = act.t / act.dur;

  if (act.kind === 'espada' && !act.hit && done > SWORD_LANDS) {
    act.hit = true;
    swordHit();
  }
  if (!act.swung && done > FALLS && toolOf(act.kind)?.swish) {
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

/** From so near a stroke leaps at somebody, in metres. */
export const LEAP = 4.6;

/** The foe near enough to draw the sword to it, or within so many metres. There are none indoors. */
export const foeNear = (within = 3.4) =>
  inside.indoors ? null : nearestFoe(player.pos.x, player.pos.z, within);

/** One stroke of the sword, toward a foe if there is one. */
export const strike = hook((near: Pos | null): void => {
  startAct('espada', near?.x, near?.z);
  sfx.swing();
});

/** The attack key: cuts up a felled deer when nothing near is alive, else strikes; somebody else may be meant. */
export const attack = hook((near = foeNear()): void => {
  if (game.state !== 'playing' || player.act || inside.indoors || !toolReady('espada')) return;
  if (near || !tryButcherNear()) strike(near);
});
