import type { BufferGeometry, LatheGeometry } from 'three';

/**
 * Maximum distance in metres between a circle and the polygon that approximates it: a quarter of a pixel on the farm,
 * and invisible in portraits, too.
 */
const MAX_DEVIATION = 0.004;

/** Returns the number of sides that a full circle of this radius needs. */
const sidesNeeded = (radius: number) =>
  Math.max(5, Math.PI / Math.acos(1 - Math.min(0.8, MAX_DEVIATION / radius)));

type GeometryParameters = Record<string, number>;

/** For each type of round geometry: the numbers of segments that it needs when the model scales it by `scale`. */
const SEGMENT_CALCULATORS: Record<
  string,
  (parameters: GeometryParameters, scale: number, geometry: BufferGeometry) => GeometryParameters
> = {
  SphereGeometry: ({ radius = 1, phiLength = 0, thetaLength = 0 }, scale) => {
    const sideCount = sidesNeeded(radius * scale);
    return {
      widthSegments: (sideCount * phiLength) / (2 * Math.PI),
      heightSegments: Math.max(5, (sideCount * thetaLength) / (2 * Math.PI)),
    };
  },
  CapsuleGeometry: ({ radius = 1 }, scale) => ({
    radialSegments: sidesNeeded(radius * scale),
    capSegments: Math.max(2, sidesNeeded(radius * scale) / 4),
  }),
  IcosahedronGeometry: ({ radius = 1 }, scale) => ({
    detail: sidesNeeded(radius * scale) < 7 ? 0 : Infinity,
  }),
  CylinderGeometry: ({ radiusTop = 0, radiusBottom = 0 }, scale) => ({
    radialSegments: sidesNeeded(Math.max(radiusTop, radiusBottom) * scale),
  }),
  CircleGeometry: ({ radius = 1 }, scale) => ({ segments: sidesNeeded(radius * scale) }),
  ConeGeometry: ({ radius = 1 }, scale) => ({ radialSegments: sidesNeeded(radius * scale) }),
  TorusGeometry: ({ radius = 1, tube = 1, arc = 0 }, scale) => ({
    radialSegments: Math.max(4, sidesNeeded(tube * scale) - 1),
    tubularSegments: (sidesNeeded((radius + tube) * scale) * arc) / (2 * Math.PI),
  }),
  LatheGeometry: (_parameters, scale, geometry) => {
    const { points, phiLength } = (geometry as LatheGeometry).parameters;
    const maxRadius = Math.max(...points.map(({ x }) => x));
    return { segments: (sidesNeeded(maxRadius * scale) * phiLength) / (2 * Math.PI) };
  },
};

type Rotation = (geometry: BufferGeometry) => BufferGeometry;

/** The rotations that `rotationOf` can recognise. Models use them, for example, to lay a cylinder on its side. */
const ROTATIONS: readonly Rotation[] = [
  (geometry) => geometry,
  (geometry) => geometry.rotateX(-Math.PI / 2),
  (geometry) => geometry.rotateX(Math.PI / 2),
  (geometry) => geometry.rotateZ(Math.PI / 2),
];

/** The rotation of each geometry that was looked up before. */
const knownRotations = new WeakMap<BufferGeometry, Rotation | null>();

/**
 * Returns the rotation that was applied to a geometry after its creation, or null if the geometry was changed in any
 * other way. To find out, it rotates new geometries and compares them with this one.
 */
function rotationOf(
  geometry: BufferGeometry,
  createGeometry: () => BufferGeometry,
): Rotation | null {
  let rotation = knownRotations.get(geometry);
  if (rotation === undefined) {
    const positions = geometry.attributes.position?.array ?? [];
    const isSame = (value: number, i: number) => Math.abs(value - (positions[i] ?? 0)) < 1e-6;
    rotation =
      ROTATIONS.find((rotate) =>
        rotate(createGeometry()).attributes.position?.array.every(isSame),
      ) ?? null;
    knownRotations.set(geometry, rotation);
  }
  return rotation;
}

/** Simplified copies of each geometry, by their numbers of segments. */
const simplifiedGeometries = new WeakMap<BufferGeometry, Map<string, BufferGeometry>>();

/**
 * Returns a copy of a round geometry with fewer segments, or the geometry itself if it has none to spare. How many can
 * be seen depends on `scale`, by which the model scales it. So a model can use a ball as a button without wasting
 * triangles.
 */
export function simplifyGeometry(geometry: BufferGeometry, scale: number): BufferGeometry {
  const parameters = 'parameters' in geometry && (geometry.parameters as GeometryParameters);
  const neededSegments =
    parameters && SEGMENT_CALCULATORS[geometry.type]?.(parameters, scale, geometry);
  if (!parameters || !neededSegments) return geometry;
  const reducedSegments = Object.entries(neededSegments)
    .map(([name, segments]) => [name, Math.ceil(segments)] as const)
    .filter(([name, segments]) => segments < (parameters[name] ?? 0));
  if (!reducedSegments.length) return geometry;
  // three.js lists a geometry's parameters in the order of its constructor's arguments
  const GeometryClass = geometry.constructor as new (...args: number[]) => BufferGeometry;
  const createGeometry = (geometryParameters: GeometryParameters) =>
    new GeometryClass(...Object.values(geometryParameters));
  const rotate = rotationOf(geometry, () => createGeometry(parameters));
  if (!rotate) return geometry;
  const copies = simplifiedGeometries.get(geometry) ?? new Map<string, BufferGeometry>();
  const key = reducedSegments.join();
  const simplified =
    copies.get(key) ??
    rotate(createGeometry({ ...parameters, ...Object.fromEntries(reducedSegments) }));
  simplifiedGeometries.set(geometry, copies.set(key, simplified));
  return simplified;
}
