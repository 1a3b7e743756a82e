import {
  BoxGeometry,
  type BufferGeometry,
  CircleGeometry,
  ConeGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  LatheGeometry,
  RingGeometry,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three';

/** All shared geometries by their keys. They stay for good: never change one or dispose of it. */
export const GEO = new Map<string, BufferGeometry>();

/** Returns the shared geometry with that key, and creates it at the first request. */
export function sharedGeometry<G extends BufferGeometry>(key: string, create: () => G): G {
  let geometry = GEO.get(key) as G | undefined;
  if (!geometry) {
    geometry = create();
    GEO.set(key, geometry);
  }
  return geometry;
}

export const gBox = (width: number, height: number, depth: number) =>
  sharedGeometry(`b${width},${height},${depth}`, () => new BoxGeometry(width, height, depth));

export const gIco = (radius: number, detail = 0) =>
  sharedGeometry(`i${radius},${detail}`, () => new IcosahedronGeometry(radius, detail));

/** A closed cylinder. With different radii it is a truncated cone. */
export const gCyl = (topRadius: number, bottomRadius: number, height: number, sides: number) =>
  sharedGeometry(
    `c${topRadius},${bottomRadius},${height},${sides}`,
    () => new CylinderGeometry(topRadius, bottomRadius, height, sides),
  );

/** A cylinder that is open at both ends. */
export const pipeGeometry = (
  topRadius: number,
  bottomRadius: number,
  height: number,
  sides: number,
) =>
  sharedGeometry(
    `p${topRadius},${bottomRadius},${height},${sides}`,
    () => new CylinderGeometry(topRadius, bottomRadius, height, sides, 1, true),
  );

export const gCone = (radius: number, height: number, sides: number) =>
  sharedGeometry(`n${radius},${height},${sides}`, () => new ConeGeometry(radius, height, sides));

/** A sphere, with its number of segments around (`columns`) and from top to bottom (`rows`). */
export const ball = (radius: number, columns = 20, rows = 14) =>
  sharedGeometry(`s${radius},${columns},${rows}`, () => new SphereGeometry(radius, columns, rows));

/**
 * Part of a sphere's surface. `from` and `to` go from 0 (top) to 1 (bottom); it is `arc` radians wide, centred on +z.
 */
export const spherePartGeometry = (radius: number, from: number, to: number, arc = Math.PI * 2) =>
  sharedGeometry(`h${radius},${from},${to},${arc}`, () => {
    const startAngle = from * Math.PI;
    const angle = (to - from) * Math.PI;
    return new SphereGeometry(radius, 28, 12, (Math.PI - arc) / 2, arc, startAngle, angle);
  });

/** An upright ring, or only `arc` radians of it, from +x upwards. */
export const torusGeometry = (
  radius: number,
  tubeRadius: number,
  segments: number,
  arc = Math.PI * 2,
) =>
  sharedGeometry(
    `t${radius},${tubeRadius},${segments},${arc}`,
    () => new TorusGeometry(radius, tubeRadius, 7, segments, arc),
  );

/** A flat ring on the ground, with radius 1. To change its size, scale the mesh. */
export const ringGeo = () =>
  sharedGeometry('ring', () => new RingGeometry(0.86, 1, 44).rotateX(-Math.PI / 2));

/** A flat disc of radius 1 on the ground. */
export const discGeo = () =>
  sharedGeometry('disc', () => new CircleGeometry(1, 40).rotateX(-Math.PI / 2));

/** The outline of a lathe geometry: its radius at each height. */
export type LatheProfile = readonly (readonly [radius: number, height: number])[];

/** Creates a lathe geometry around the vertical axis, or only `arc` radians of it, beginning at `from`. */
export const latheGeometry = (profile: LatheProfile, sides = 24, from?: number, arc?: number) =>
  new LatheGeometry(
    profile.map(([radius, y]) => new Vector2(radius, y)),
    sides,
    from,
    arc,
  );

const vertex = new Vector3();

/**
 * Moves each vertex of a new geometry, in place: never pass a shared one. If that changes the direction of faces,
 * recompute the normals afterwards.
 */
export function moveVertices<G extends BufferGeometry>(
  geometry: G,
  move: (point: Vector3) => void,
): G {
  const positions = geometry.getAttribute('position');
  for (let i = 0; i < positions.count; i++) {
    move(vertex.fromBufferAttribute(positions, i));
    positions.setXYZ(i, vertex.x, vertex.y, vertex.z);
  }
  return geometry;
}
