import { game } from '../../../engine/core/game';
import { clamp, lerp } from '../../../engine/core/maths';
import type { Attendant } from '../../../production/stations/attendant';

/** Height of the hips and length of the legs in metres, for a model at scale 1. */
const HIP_HEIGHT = 0.74;
const LEG_LENGTH = 0.72;

/** Poses a model sitting at height `h` above the floor. `k` goes from 0 (standing) to 1 (sitting). */
export function sitPose({ r, sack, seed }: Attendant, k: number, h: number, floor: number): void {
  const s = r.root.scale.x;
  const thigh = Math.acos(clamp((h - 0.04) / (LEG_LENGTH * s), 0, 1)) * k;
  r.root.position.y = floor + (h - HIP_HEIGHT * s + 0.02) * k;
  r.legs[0].rotation.set(-thigh, 0, -0.07 * k);
  r.legs[1].rotation.set(-thigh, 0, 0.07 * k);
  r.body.rotation.x = 0.1 * k;
  r.body.position.y = 0.01 * k * Math.sin(1.7 * game.time + seed);
  const ease = Math.min(1, 0.35 * k + 0.05);
  for (const arm of [r.armR, r.armL]) {
    arm.rotation.x = lerp(arm.rotation.x, -0.55 * k, ease);
    arm.rotation.z = lerp(arm.rotation.z, 0, ease);
  }
  if (sack) sack.visible = false;
}

/** Waves with the right arm. */
export function waveArm({ r: { armR } }: Attendant, dt: number): void {
  armR.rotation.x = lerp(armR.rotation.x, -2.6, Math.min(1, 10 * dt));
  armR.rotation.z = 0.4 * Math.sin(9 * game.time);
}

/** Poses a walking model. `phase` is the progress of its steps. */
export function walkPose({ r, sack }: Attendant, phase: number, moving: number): void {
  const swing = Math.sin(phase) * moving;
  r.legs[0].rotation.set(0.7 * swing, 0, 0);
  r.legs[1].rotation.set(-0.7 * swing, 0, 0);
  r.body.position.y = 0.05 * Math.abs(swing);
  r.body.rotation.x = 0;
  r.armR.rotation.set(-0.5 * swing, 0, 0);
  r.armL.rotation.set(0.5 * swing, 0, 0);
  if (sack) sack.visible = false;
}
