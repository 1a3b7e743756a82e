import { hook } from '../../engine/core/hook';
import { clamp, easeOut, lerp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { clampToLimits, eye } from './eye';

// The map is drawn only while something moves.

/** Draws the map once. */
export const drawMap = hook((): void => {});

/** Maximum speed after a flick, in metres per ms. */
const MAX_SPEED = 0.25;
/** Speed below which the map stops gliding, in metres per ms. */
const MIN_SPEED = 0.002;

export const motion = {
  /** the map is being dragged */
  held: false,
  /** speed at which the map glides after a flick, in metres per ms */
  vel: { x: 0, z: 0 } as Pos,
  /** the camera's flight to a farm: its start and duration are in ms */
  fly: null as { from: Pos; to: Pos; began: number; time: number } | null,
  /** id of the requested frame, 0 for none; time of the last one, 0 after a pause */
  asked: 0,
  last: 0,
};

export function stopMotion(): void {
  motion.vel = { x: 0, z: 0 };
  motion.fly = null;
}

/** True while the map is dragged, glides or flies to a farm. */
export const isMoving = () => motion.held || !!motion.fly || !!(motion.vel.x || motion.vel.z);

export function flyTo(to: Pos): void {
  stopMotion();
  const from = { ...eye.at };
  const far = Math.hypot(to.x - from.x, to.z - from.z);
  motion.fly = { from, to, began: performance.now(), time: 300 + Math.min(700, 3 * far) };
  requestFrame();
}

/** Lets the map glide on at this speed. */
export function startGlide({ x, z }: Pos): void {
  motion.vel = { x: clamp(x, -MAX_SPEED, MAX_SPEED), z: clamp(z, -MAX_SPEED, MAX_SPEED) };
  requestFrame();
}

export function requestFrame(): void {
  motion.asked ||= requestAnimationFrame(frame);
}

export function resetMotion(): void {
  cancelAnimationFrame(motion.asked);
  set(motion, { asked: 0, last: 0, held: false });
  stopMotion();
}

function frame(now: number) {
  const ms = motion.last ? clamp(now - motion.last, 0, 50) : 16;
  motion.asked = 0;
  motion.last = now;
  const goesOn = motion.fly ? continueFlight(motion.fly) : continueGlide(ms);
  const held = clampToLimits();
  if (held.x) motion.vel.x = 0;
  if (held.z) motion.vel.z = 0;
  drawMap();
  if (goesOn) requestFrame();
  else if (!motion.asked) motion.last = 0;
}

function continueFlight({ from, to, began, time }: NonNullable<typeof motion.fly>): boolean {
  const done = clamp((performance.now() - began) / time, 0, 1);
  eye.at.x = lerp(from.x, to.x, easeOut(done));
  eye.at.z = lerp(from.z, to.z, easeOut(done));
  if (done === 1) motion.fly = null;
  return done < 1;
}

function continueGlide(ms: number): boolean {
  const { vel } = motion;
  if (motion.held || !(vel.x || vel.z)) return false;
  eye.at.x += vel.x * ms;
  eye.at.z += vel.z * ms;
  const slower = 0.004 ** (ms / 1000);
  vel.x *= slower;
  vel.z *= slower;
  if (Math.hypot(vel.x, vel.z) >= MIN_SPEED) return true;
  stopMotion();
  return false;
}
