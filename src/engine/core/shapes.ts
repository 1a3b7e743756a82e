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
export function sharedGeometry<G extends BufferGeometry>(key: string, make: () => G): G {
  let shape = GEO.get(key) as G | undefined;
  if (!shape) {
    shape = make();
    GEO.set(key, shape);
  }
  return shape;
}

export const gBox = (w: number, h: number, d: number) =>
  sharedGeometry(`b${w},${h},${d}`, () => new BoxGeometry(w, h, d));

export const gIco = (r: number, det = 0) =>
  sharedGeometry(`i${r},${det}`, () => new IcosahedronGeometry(r, det));

/** A cylinder of top radius a, bottom radius b, height h and s sides. */
export const gCyl = (a: number, b: number, h: number, s: number) =>
  sharedGeometry(`c${a},${b},${h},${s}`, () => new CylinderGeometry(a, b, h, s));

/** A cylinder that is open at both ends. */
export const gPipe = (a: number, b: number, h: number, s: number) =>
  sharedGeometry(`p${a},${b},${h},${s}`, () => new CylinderGeometry(a, b, h, s, 1, true));

export const gCone = (r: number, h: number, s: number) =>
  sharedGeometry(`n${r},${h},${s}`, () => new ConeGeometry(r, h, s));

/** A sphere with w segments around and h from top to bottom. */
export const ball = (r: number, w = 20, h = 14) =>
  sharedGeometry(`s${r},${w},${h}`, () => new SphereGeometry(r, w, h));

/** Part of a sphere: from 0 (top) to 1 (bottom), and `arc` radians wide, centred on +z. */
export const gShell = (r: number, from: number, to: number, arc = Math.PI * 2) =>
  sharedGeometry(`h${r},${from},${to},${arc}`, () => {
    const down = from * Math.PI;
    const span = (to - from) * Math.PI;
    return new SphereGeometry(r, 28, 12, (Math.PI - arc) / 2, arc, down, span);
  });

/** An upright ring of radius r, or only `arc` radians of it, from +x upwards. */
export const gTorus = (r: number, tube: number, s: number, arc = Math.PI * 2) =>
  sharedGeometry(`t${r},${tube},${s},${arc}`, () => new TorusGeometry(r, tube, 7, s, arc));

/** A flat ring on the ground, of radius 1: scale the mesh. */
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
    profile.map(([r, y]) => new Vector2(r, y)),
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
  shape: G,
  move: (point: Vector3) => void,
): G {
  const points = shape.getAttribute('position');
  for (let i = 0; i < points.count; i++) {
    move(vertex.fromBufferAttribute(points, i));
    points.setXYZ(i, vertex.x, vertex.y, vertex.z);
  }
  return shape;
}
