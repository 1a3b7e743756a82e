import { clamp, lerp } from '../core/maths';
import type { Pos } from '../core/points';
import { noise2 } from '../core/random';
import { WORLD_R } from './landmarks';

const PIER_ANGLE = 2.66;
/** Direction of the pier, from the origin out to sea. */
const PIER_DIRECTION = { cos: Math.cos(PIER_ANGLE), sin: Math.sin(PIER_ANGLE) };

/** Returns the point that lies r metres from the origin along the pier, and l metres to the left. */
const pierPoint = (r: number, l: number) => ({
  x: r * PIER_DIRECTION.cos - l * PIER_DIRECTION.sin,
  z: r * PIER_DIRECTION.sin + l * PIER_DIRECTION.cos,
});

/** The sea covers a sector around the farm. Angles are atan2(z, x), lengths are in metres. */
export const SEA = {
  /** angle of its middle, and half its width */
  a: Math.atan2(34, -44),
  half: 0.62,
  /** average distance from the origin to the waterline */
  coast: 65,
  pierA: PIER_ANGLE,
  /** where the pier begins and ends, and half its width */
  pierR0: 60.5,
  pierR1: 70.5,
  pierW: 1.15,
  /** where the boat lies beside the end of the pier, and where a player stands to use it */
  boat: { ...pierPoint(68.3, 2.3), yaw: Math.atan2(PIER_DIRECTION.cos, PIER_DIRECTION.sin) },
  boatSpot: pierPoint(68.3, 0.2),
};

/** Angle of a point in relation to the middle of the sea, in (-π, π]. */
function seaAng(x: number, z: number): number {
  const a = Math.atan2(z, x) - SEA.a;
  if (a > Math.PI) return a - 2 * Math.PI;
  return a <= -Math.PI ? a + 2 * Math.PI : a;
}

/** 1 in the sea's sector, 0 outside, and values between along its sides. */
export const seaK = (x: number, z: number) =>
  clamp((SEA.half - Math.abs(seaAng(x, z))) / 0.14, 0, 1);

/** Distance from the origin to the waterline, in the direction of a point. */
export function coastAt(x: number, z: number): number {
  const a = Math.atan2(z, x);
  return SEA.coast + 1.8 * Math.sin(11 * a) + 0.9 * Math.sin(27 * a);
}

/** Distance from the waterline out to sea, in metres; negative on land, also beside the sea's sector. */
export function offshore(x: number, z: number): number {
  const out = Math.hypot(x, z) - coastAt(x, z);
  return out < -1 ? out : (out + 1) * seaK(x, z) - 1;
}

/** True on the beach and in the sea, where nothing grows. */
export const onBeach = (x: number, z: number, pad = 0) =>
  seaK(x, z) > 0 && Math.hypot(x, z) > coastAt(x, z) - 9 - pad;

export const onPier = (x: number, z: number) => {
  const t = x * PIER_DIRECTION.cos + z * PIER_DIRECTION.sin;
  const l = -x * PIER_DIRECTION.sin + z * PIER_DIRECTION.cos;
  return t > SEA.pierR0 - 1 && t < SEA.pierR1 && Math.abs(l) < SEA.pierW;
};

/** Distance from the origin, in metres, up to which no walker can reach the edge of the world, the sea or the pier. */
const INLAND_RADIUS = 60;

/** Keeps a walker in the world and out of the water. They can walk on the pier. */
export function clampWorld(pos: Pos): void {
  const d = Math.hypot(pos.x, pos.z);
  if (d < INLAND_RADIUS) return;
  const coast = coastAt(pos.x, pos.z);
  const t = pos.x * PIER_DIRECTION.cos + pos.z * PIER_DIRECTION.sin;
  const l = -pos.x * PIER_DIRECTION.sin + pos.z * PIER_DIRECTION.cos;
  // a step over the edge of the pier leads back onto it, but a walker at the waterline isn't pulled onto the pier
  if (t > 61.5 && t < 72 && Math.abs(l) < SEA.pierW + 0.1 && d > coast - 1.6) {
    const on = pierPoint(Math.min(t, SEA.pierR1 - 0.5), clamp(l, -0.9, 0.9));
    pos.x = on.x;
    pos.z = on.z;
    return;
  }
  let limit = WORLD_R;
  if (!onPier(pos.x, pos.z)) {
    // beside the sea, the limit changes gradually from the edge of the world to the waterline
    limit = lerp(WORLD_R, coast - 1.3, clamp(seaK(pos.x, pos.z) / 0.35, 0, 1));
  }
  if (d <= limit) return;
  pos.x *= limit / d;
  pos.z *= limit / d;
}

/** Height of the ground in metres: 0, with hills beyond the world where players can walk, and the seabed below it. */
export function heightAt(x: number, z: number): number {
  const d = Math.hypot(x, z);
  const hill =
    d < 76 ? 0 : Math.min(d - 76, 40) * 0.12 * (0.4 + noise2(0.05 * x + 11, 0.05 * z - 7));
  const k = seaK(x, z);
  if (k === 0) return hill;
  const deep = d - coastAt(x, z) + 1;
  const floor = deep < 0 ? 0 : -Math.min(2.4, deep * 0.32);
  return hill + (floor - hill) * k;
}
