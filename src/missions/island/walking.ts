import { game } from '../../engine/core/game';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import type { FarmerRig } from '../../engine/models/rigs';

/** How far the legs swing, in radians, and the pace of the steps. */
const SWING = 0.7;
const PACE = 7;

/** Turns somebody towards a point, smoothly. */
export function turnTo({ root }: FarmerRig, { x, z }: Pos, dt: number): void {
  const yaw = Math.atan2(x - root.position.x, z - root.position.z);
  root.rotation.y = lerpAngle(root.rotation.y, yaw, damp(8, dt));
}

/** Lets him stand: his legs come to rest. */
export function rest({ legs }: FarmerRig, dt: number): void {
  for (const { rotation } of legs) rotation.x *= 1 - damp(13, dt);
}

/**
 * Moves him on towards a point, in metres of what he stands in, at so many metres a second. True
 * when he is there.
 */
export function walkTo(rig: FarmerRig, to: Pos, speed: number, dt: number): boolean {
  const { position } = rig.root;
  const dx = to.x - position.x;
  const dz = to.z - position.z;
  const far = Math.hypot(dx, dz);
  const step = speed * dt;
  if (far <= step) {
    position.set(to.x, position.y, to.z);
    return true;
  }
  turnTo(rig, to, dt);
  position.x += (dx / far) * step;
  position.z += (dz / far) * step;
  const swing = SWING * Math.sin(PACE * game.time);
  rig.legs[0].rotation.x = swing;
  rig.legs[1].rotation.x = -swing;
  rig.armL.rotation.x = -0.6 * swing;
  rig.armR.rotation.x = 0.6 * swing;
  rig.body.position.y = 0.05 * Math.abs(Math.cos(PACE * game.time));
  return false;
}
