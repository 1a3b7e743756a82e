import { clamp, lerp } from '../core/maths';
import type { Pos } from '../core/points';
import { noise2 } from '../core/random';
import { WORLD_R } from './landmarks';

const PIER_ANGLE = 2.66;
/** Direction of the pier, from the origin out to sea. */
const PIER_DIRECTION = { cos: Math.cos(PIER_ANGLE), sin: Math.sin(PIER_ANGLE) };

/**
 * Returns the point at a distance from the origin in the pier's direction, and moved sideways. `sideways` is in metres,
 * positive to the right for somebody who looks out to sea.
 */
const pierPoint = (distance: number, sideways: number) => ({
  x: distance * PIER_DIRECTION.cos - sideways * PIER_DIRECTION.sin,
  z: distance * PIER_DIRECTION.sin + sideways * PIER_DIRECTION.cos,
});

/** The sea covers a sector around the farm. Angles are atan2(z, x), lengths are in metres. */
export const SEA = {
  /** angle of its middle */
  centerAngle: Math.atan2(34, -44),
  /** half its width, as an angle */
  half: 0.62,
  /** average distance from the origin to the waterline */
  coastRadius: 65,
  pierAngle: PIER_ANGLE,
  /** distance from the origin to the pier's end on land */
  pierStart: 60.5,
  /** distance from the origin to the pier's end in the water */
  pierEnd: 70.5,
  pierHalfWidth: 1.15,
  /** position and rotation of the boat, beside the end of the pier */
  boat: { ...pierPoint(68.3, 2.3), yaw: Math.atan2(PIER_DIRECTION.cos, PIER_DIRECTION.sin) },
  /** where a player stands to use the boat */
  boardingSpot: pierPoint(68.3, 0.2),
};

/** Angle, seen from the origin, between a point and the middle of the sea, in (-π, π]. */
function seaAng(x: number, z: number): number {
  const angle = Math.atan2(z, x) - SEA.centerAngle;
  if (angle > Math.PI) return angle - 2 * Math.PI;
  return angle <= -Math.PI ? angle + 2 * Math.PI : angle;
}

/** Returns 1 in the sea's sector, 0 outside, and a value in between near the sector's sides. */
export const seaK = (x: number, z: number) =>
  clamp((SEA.half - Math.abs(seaAng(x, z))) / 0.14, 0, 1);

/** Distance from the origin to the waterline, in the direction of a point. */
export function coastAt(x: number, z: number): number {
  const angle = Math.atan2(z, x);
  return SEA.coastRadius + 1.8 * Math.sin(11 * angle) + 0.9 * Math.sin(27 * angle);
}

/** Returns the distance from the waterline out to sea, in metres: negative on land and where there is no sea. */
export function distanceOffshore(x: number, z: number): number {
  const distanceFromCoast = Math.hypot(x, z) - coastAt(x, z);
  return distanceFromCoast < -1 ? distanceFromCoast : (distanceFromCoast + 1) * seaK(x, z) - 1;
}

/** True on the beach and in the sea, where nothing grows. */
export const onBeach = (x: number, z: number, margin = 0) =>
  seaK(x, z) > 0 && Math.hypot(x, z) > coastAt(x, z) - 9 - margin;

export const onPier = (x: number, z: number) => {
  const alongPier = x * PIER_DIRECTION.cos + z * PIER_DIRECTION.sin;
  const sideways = -x * PIER_DIRECTION.sin + z * PIER_DIRECTION.cos;
  return (
    alongPier > SEA.pierStart - 1 &&
    alongPier < SEA.pierEnd &&
    Math.abs(sideways) < SEA.pierHalfWidth
  );
};

/** Radius in metres around the origin in which there is neither sea, pier nor the edge of the world. */
const INLAND_RADIUS = 60;

/** Moves a walker back into the world and out of the water. Walkers can go on the pier. */
export function clampWorld(pos: Pos): void {
  const distance = Math.hypot(pos.x, pos.z);
  if (distance < INLAND_RADIUS) return;
  const coastDistance = coastAt(pos.x, pos.z);
  const alongPier = pos.x * PIER_DIRECTION.cos + pos.z * PIER_DIRECTION.sin;
  const sideways = -pos.x * PIER_DIRECTION.sin + pos.z * PIER_DIRECTION.cos;
  // over the water, walkers can't step off the pier: its sides and its end hold them back
  if (
    alongPier > 61.5 &&
    alongPier < 72 &&
    Math.abs(sideways) < SEA.pierHalfWidth + 0.1 &&
    distance > coastDistance - 1.6
  ) {
    const pointOnPier = pierPoint(
      Math.min(alongPier, SEA.pierEnd - 0.5),
      clamp(sideways, -0.9, 0.9),
    );
    pos.x = pointOnPier.x;
    pos.z = pointOnPier.z;
    return;
  }
  let maxDistance = WORLD_R;
  if (!onPier(pos.x, pos.z)) {
    // towards the sea, the limit shrinks gradually to the waterline, so that a walker at the edge doesn't jump
    maxDistance = lerp(WORLD_R, coastDistance - 1.3, clamp(seaK(pos.x, pos.z) / 0.35, 0, 1));
  }
  if (distance <= maxDistance) return;
  pos.x *= maxDistance / distance;
  pos.z *= maxDistance / distance;
}

/**
 * Returns the height of the ground in metres: 0 where players can walk, more on the hills around, less on the seabed.
 */
export function heightAt(x: number, z: number): number {
  const distance = Math.hypot(x, z);
  const hillHeight =
    distance < 76
      ? 0
      : Math.min(distance - 76, 40) * 0.12 * (0.4 + noise2(0.05 * x + 11, 0.05 * z - 7));
  const seaShare = seaK(x, z);
  if (seaShare === 0) return hillHeight;
  const distanceFromShore = distance - coastAt(x, z) + 1;
  const seabedHeight = distanceFromShore < 0 ? 0 : -Math.min(2.4, distanceFromShore * 0.32);
  return hillHeight + (seabedHeight - hillHeight) * seaShare;
}
