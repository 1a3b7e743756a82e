import type { Pos } from '../engine/core/points';

// Layout of the valley. Coordinates are in metres from its middle: x to the east, z to the south. In the north is the
// ridge with the waterfall, in the south the mountain with the tunnel to the farm.

/** Half the valley's width, in metres. The valley's outline is an ellipse with small waves. */
export const VALE_RX = 70;
/** Half the valley's length from north to south, in metres. */
export const VALE_RZ = 56;
/** The tunnel: a corridor to the south, from z0 to z1. It ends on the farm. */
export const VALE_T = { x: -40, z0: 38, z1: 50, halfWidth: 1.8 };

export interface Ellipse extends Pos {
  radiusX: number;
  radiusZ: number;
}
/** The lagoon. */
export const VALE_LAGOA: Ellipse = { x: 29, z: 0, radiusX: 9.5, radiusZ: 6.5 };
/** The pool below the waterfall. */
export const VALE_POCO: Ellipse = { x: 0, z: -35.5, radiusX: 6, radiusZ: 4.2 };
/** The ridge in the north. */
export const VALE_SERRA: Ellipse = { x: 0, z: -54, radiusX: 44, radiusZ: 16 };

/** The points of a line, for example of the middle of a stream. */
export type Polyline = readonly (readonly [x: number, z: number])[];
/** Creates a line from the coordinates of its points: x, z, x, z … */
const makePolyline = (...coordinates: number[]): Polyline =>
  coordinates.flatMap((x, i) => (i % 2 ? [] : [[x, coordinates[i + 1] as number] as const]));

/** Half the width of the streams, in metres. */
export const VALE_RIO_W = 2.3;
/** Middle lines of the streams, from source to mouth. */
export const VALE_RIOS: readonly Polyline[] = [
  makePolyline(-3, -33, -12, -27, -20, -19, -28, -12, -36, -6, -46, 0, -56, 5, -66, 8, -78, 9),
  makePolyline(3, -33, 10, -27, 16, -19, 21, -10, 25, -4),
  makePolyline(33, 4, 39, 11, 46, 18, 54, 25, 62, 31, 74, 37),
];
/** The bridges in the west, north and east. */
export const VALE_PONTES: readonly Pos[] = [
  { x: -32, z: -9 },
  { x: 13, z: -23 },
  { x: 46, z: 18 },
];

/** Middle of the village's square. */
export const VALE_PRACA: Pos = { x: 6, z: 30 };
/**
 * The houses: position, direction of the front, and colour of the roof. Keep their order: each resident's `houseIndex`
 * refers to it.
 */
export const VALE_CASAS = [
  { x: -7, z: 24, yaw: 0.9, roof: 0xd9503f },
  { x: 1, z: 18.5, yaw: 0.25, roof: 0x3f7fd9 },
  { x: 12, z: 18.5, yaw: -0.25, roof: 0x3fa65a },
  { x: 19.5, z: 24, yaw: -0.9, roof: 0xe08a2e },
  { x: -4, z: 37.5, yaw: 2.3, roof: 0x9a5ad0 },
] as const;

/** Distance in metres from the middle of a house to the person who stands at its door. */
const RESIDENT_DISTANCE = 3.6;

/** Returns where a person stands at the door of a house, and in which direction they look. */
export function residentPosition(houseIndex: number) {
  const { x, z, yaw } = VALE_CASAS[houseIndex] ?? VALE_CASAS[0];
  return {
    x: x + RESIDENT_DISTANCE * Math.sin(yaw),
    z: z + RESIDENT_DISTANCE * Math.cos(yaw),
    yaw,
  };
}

/** Middle lines of the trails. */
export const VALE_TRILHAS: readonly Polyline[] = [
  makePolyline(-40, 36, -32, 33, -20, 31.5, -8, 31, 6, 30),
  makePolyline(6, 30, 4, 12, 1, -2, 0, -16, 0, -29),
  makePolyline(1, -2, -12, -4, -24, -6, -32, -9, -38, -15, -42, -24),
  makePolyline(0, -16, 7, -20, 13, -23, 20, -27, 28, -26),
  makePolyline(6, 30, 20, 28, 34, 23, 46, 18, 54, 12),
];

/** South of this z, the valley has no beach, because the mountain's wall closes it. */
export const VALE_MURO_Z = 16;

/** Like Math.hypot, but much faster. That matters because building the ground calls it a million times. */
const fastHypot = (x: number, z: number) => Math.sqrt(x * x + z * z);

const relativeOutlineRadius = (angle: number) =>
  1 +
  0.04 * Math.sin(3 * angle + 0.5) +
  0.03 * Math.sin(5 * angle + 2) +
  0.02 * Math.sin(7 * angle + 1);

/** Distance from the valley's middle: 0 in the middle, 1 on the outline. */
export function valeE(x: number, z: number): number {
  const relativeX = x / VALE_RX;
  const relativeZ = z / VALE_RZ;
  return fastHypot(relativeX, relativeZ) / relativeOutlineRadius(Math.atan2(relativeZ, relativeX));
}

/** Returns the outline's point in the direction `angle` (in radians), `scale` times as far from the middle. */
export function outlinePoint(angle: number, scale = 1): Pos {
  const relativeRadius = scale * relativeOutlineRadius(angle);
  return {
    x: VALE_RX * relativeRadius * Math.cos(angle),
    z: VALE_RZ * relativeRadius * Math.sin(angle),
  };
}

/** Distance from the middle of an ellipse: 0 in the middle, 1 on the rim. */
export const valeEll = (x: number, z: number, ellipse: Ellipse) =>
  fastHypot((x - ellipse.x) / ellipse.radiusX, (z - ellipse.z) / ellipse.radiusZ);

/**
 * Finds the point of a line that is nearest to (x, z). Returns its distance in metres, the index of its segment, and
 * its position on that segment, from 0 to 1.
 */
export function valeDistLinha(x: number, z: number, polyline: Polyline) {
  const nearestPoint = { distance: Number.POSITIVE_INFINITY, segmentIndex: 0, segmentShare: 0 };
  let start = polyline[0] as Polyline[0];
  for (let i = 0; i + 1 < polyline.length; i++) {
    const end = polyline[i + 1] as Polyline[0];
    const [startX, startZ] = start;
    const dx = end[0] - startX;
    const dz = end[1] - startZ;
    const squaredLength = dx * dx + dz * dz || 1;
    const segmentShare = Math.min(
      1,
      Math.max(0, ((x - startX) * dx + (z - startZ) * dz) / squaredLength),
    );
    const distance = fastHypot(x - startX - segmentShare * dx, z - startZ - segmentShare * dz);
    if (distance < nearestPoint.distance) {
      nearestPoint.distance = distance;
      nearestPoint.segmentIndex = i;
      nearestPoint.segmentShare = segmentShare;
    }
    start = end;
  }
  return nearestPoint;
}

const nearestDistance = (x: number, z: number, polylines: readonly Polyline[]) =>
  Math.min(...polylines.map((polyline) => valeDistLinha(x, z, polyline).distance));
/** Distance in metres to the middle of the nearest stream. */
export const valeRioD = (x: number, z: number) => nearestDistance(x, z, VALE_RIOS);
/** Distance in metres to the middle of the nearest trail. */
export const valeTrilhaD = (x: number, z: number) => nearestDistance(x, z, VALE_TRILHAS);

/** True in the tunnel and right in front of it. */
export const valeNoTunel = (x: number, z: number) =>
  z > VALE_T.z0 - 1.5 && Math.abs(x - VALE_T.x) < 6;

/** Returns a point on a segment of a line; `segmentShare` is its position on the segment, from 0 to 1. */
export function pointOnPolyline(
  polyline: Polyline,
  segmentIndex: number,
  segmentShare: number,
): readonly [x: number, z: number] {
  const [startX, startZ] = polyline[segmentIndex] as Polyline[0];
  const [endX, endZ] = polyline[segmentIndex + 1] as Polyline[0];
  return [startX + segmentShare * (endX - startX), startZ + segmentShare * (endZ - startZ)];
}

/** Returns the direction of a line's segment, as a vector of length 1. */
export function segmentDirection(
  polyline: Polyline,
  segmentIndex: number,
): readonly [x: number, z: number] {
  const [startX, startZ] = polyline[segmentIndex] as Polyline[0];
  const [endX, endZ] = polyline[segmentIndex + 1] as Polyline[0];
  const length = Math.hypot(endX - startX, endZ - startZ) || 1;
  return [(endX - startX) / length, (endZ - startZ) / length];
}

const streamDirections = new Map<Pos, readonly [number, number]>();

/** Returns the direction in which the stream under a bridge flows. */
export function valePonteDir(bridge: Pos): readonly [x: number, z: number] {
  let direction = streamDirections.get(bridge);
  if (!direction) {
    const nearestPoints = VALE_RIOS.map((stream) => ({
      stream,
      ...valeDistLinha(bridge.x, bridge.z, stream),
    }));
    const nearestPoint = nearestPoints.reduce((a, b) => (b.distance < a.distance ? b : a));
    direction = segmentDirection(nearestPoint.stream, nearestPoint.segmentIndex);
    streamDirections.set(bridge, direction);
  }
  return direction;
}
