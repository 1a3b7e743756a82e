import { game } from '../../engine/core/game';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import type { FarmerRig } from '../../engine/models/rigs';

/** How far the legs swing, in radians. */
const LEG_SWING = 0.7;
/** Speed of the leg swing, in radians per second. */
const SWING_SPEED = 7;

/** Turns the figure smoothly towards a point. */
export function turnTo({ root }: FarmerRig, { x, z }: Pos, dt: number): void {
  const yaw = Math.atan2(x - root.position.x, z - root.position.z);
  root.rotation.y = lerpAngle(root.rotation.y, yaw, damp(8, dt));
}

/** Brings the figure's legs back to standing, smoothly. */
export function restLegs({ legs }: FarmerRig, dt: number): void {
  for (const { rotation } of legs) rotation.x *= 1 - damp(13, dt);
}

/**
 * Moves the figure towards a point in its parent's coordinates, at `speed` metres per second. Returns true on arrival.
 */
export function walkTo(rig: FarmerRig, target: Pos, speed: number, dt: number): boolean {
  const { position } = rig.root;
  const dx = target.x - position.x;
  const dz = target.z - position.z;
  const distance = Math.hypot(dx, dz);
  const stepLength = speed * dt;
  if (distance <= stepLength) {
    position.set(target.x, position.y, target.z);
    return true;
  }
  turnTo(rig, target, dt);
  position.x += (dx / distance) * stepLength;
  position.z += (dz / distance) * stepLength;
  const swing = LEG_SWING * Math.sin(SWING_SPEED * game.time);
  rig.legs[0].rotation.x = swing;
  rig.legs[1].rotation.x = -swing;
  rig.armL.rotation.x = -0.6 * swing;
  rig.armR.rotation.x = 0.6 * swing;
  rig.body.position.y = 0.05 * Math.abs(Math.cos(SWING_SPEED * game.time));
  return false;
}
