import { Vector3 } from 'three';
import type { Pos } from './points';
import { camera, SUN_OFF, stage, sun } from './stage';

const UP = new Vector3(0, 1, 0);
const sunDirection = new Vector3();
const shadowRight = new Vector3();
const shadowUp = new Vector3();

/** Returns a point's coordinate along an axis, rounded to a multiple of `step`. */
const roundedCoordinate = ({ x, z }: Pos, axis: Vector3, step: number) =>
  Math.round((x * axis.x + z * axis.z) / step) * step;

/**
 * Moves the sun so that it lights the ground around a point, and moves the sky dome to the camera. The sun moves by
 * whole texels of its shadow map: otherwise the edges of all shadows would flicker while the player walks.
 */
export function moveSun(center: Pos): void {
  const { left: leftEdge, right: rightEdge } = sun.shadow.camera;
  const texelSize = (rightEdge - leftEdge) / sun.shadow.mapSize.x;
  sunDirection.set(SUN_OFF.x, SUN_OFF.y, SUN_OFF.z).normalize();
  shadowRight.crossVectors(UP, sunDirection).normalize();
  shadowUp.crossVectors(sunDirection, shadowRight);
  const { target } = sun;
  target.position
    .copy(sunDirection)
    .multiplyScalar(center.x * sunDirection.x + center.z * sunDirection.z)
    .addScaledVector(shadowRight, roundedCoordinate(center, shadowRight, texelSize))
    .addScaledVector(shadowUp, roundedCoordinate(center, shadowUp, texelSize));
  const { x, y, z } = target.position;
  sun.position.set(x + SUN_OFF.x, y + SUN_OFF.y, z + SUN_OFF.z);
  stage.sky?.position.copy(camera.position);
}
