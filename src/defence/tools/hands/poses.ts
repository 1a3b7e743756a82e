import { game } from '../../../engine/core/game';
import { clamp, lerp } from '../../../engine/core/maths';
import type { Attendant } from '../../../production/stations/attendant';

/** Height of a standing person's hips in metres, for a model at scale 1. */
const HIP_HEIGHT = 0.74;
/** Length of a person's legs in metres, for a model at scale 1. */
const LEG_LENGTH = 0.72;

/** Makes a person sit. `sittingShare` goes from 0 (standing) to 1 (sitting). Heights are in metres. */
export function poseSitting(
  { rig, sack, animationTimeOffset }: Attendant,
  sittingShare: number,
  seatHeight: number,
  floorY: number,
): void {
  const modelScale = rig.root.scale.x;
  const thighAngle =
    Math.acos(clamp((seatHeight - 0.04) / (LEG_LENGTH * modelScale), 0, 1)) * sittingShare;
  rig.root.position.y = floorY + (seatHeight - HIP_HEIGHT * modelScale + 0.02) * sittingShare;
  rig.legs[0].rotation.set(-thighAngle, 0, -0.07 * sittingShare);
  rig.legs[1].rotation.set(-thighAngle, 0, 0.07 * sittingShare);
  rig.body.rotation.x = 0.1 * sittingShare;
  rig.body.position.y = 0.01 * sittingShare * Math.sin(1.7 * game.time + animationTimeOffset);
  const armShare = Math.min(1, 0.35 * sittingShare + 0.05);
  for (const arm of [rig.armR, rig.armL]) {
    arm.rotation.x = lerp(arm.rotation.x, -0.55 * sittingShare, armShare);
    arm.rotation.z = lerp(arm.rotation.z, 0, armShare);
  }
  if (sack) sack.visible = false;
}

/** Waves with the right arm. */
export function waveArm({ rig: { armR } }: Attendant, dt: number): void {
  armR.rotation.x = lerp(armR.rotation.x, -2.6, Math.min(1, 10 * dt));
  armR.rotation.z = 0.4 * Math.sin(9 * game.time);
}

/**
 * Makes a person walk. `walkPhase` is the phase of the steps in radians; `movingShare` goes from 0 (standing) to 1
 * (full speed).
 */
export function poseWalking(
  { rig, sack }: Attendant,
  walkPhase: number,
  movingShare: number,
): void {
  const swing = Math.sin(walkPhase) * movingShare;
  rig.legs[0].rotation.set(0.7 * swing, 0, 0);
  rig.legs[1].rotation.set(-0.7 * swing, 0, 0);
  rig.body.position.y = 0.05 * Math.abs(swing);
  rig.body.rotation.x = 0;
  rig.armR.rotation.set(-0.5 * swing, 0, 0);
  rig.armL.rotation.set(0.5 * swing, 0, 0);
  if (sack) sack.visible = false;
}
