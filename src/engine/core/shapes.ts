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

/** Every shared shape by its key. Nothing ever leaves it, so its shapes are never changed or freed. */
export const GEO = new Map<string, BufferGeometry>();

/** The shape kept under a key, made at the first request. */
export function shared<G extends BufferGeometry>(key: string, make: () => G): G {
  let shape = GEO.get(key) as G | undefined;
  if (!shape) {
    shape = make();
    GEO.set(key, shape);
  }
  return shape;
}

export const gBox = (w: number, h: number, d: number) =>
  shared(`b${w},${h},${d}`, () => new BoxGeometry(w, h, d));

export const gIco = (r: number, det = 0) =>
  shared(`i${r},${det}`, () => new IcosahedronGeometry(r, det));

/** A cylinder of top radius a, bottom radius b, height h and s sides. */
export const gCyl = (a: number, b: number, h: number, s: number) =>
  shared(`c${a},${b},${h},${s}`, () => new CylinderGeometry(a, b, h, s));

/** The same without lids. */
export const gPipe = (a: number, b: number, h: number, s: number) =>
  shared(`p${a},${b},${h},${s}`, () => new CylinderGeometry(a, b, h, s, 1, true));

export const gCone = (r: number, h: number, s: number) =>
  shared(`n${r},${h},${s}`, () => new ConeGeometry(r, h, s));

/** A ball of w segments around and h from top to bottom. */
export const ball = (r: number, w = 20, h = 14) =>
  shared(`s${r},${w},${h}`, () => new SphereGeometry(r, w, h));

/** Part of a ball: `from` and `to` as shares of the way from its top to its bottom, `arc` around +z. */
export const gShell = (r: number, from: number, to: number, arc = Math.PI * 2) =>
  shared(`h${r},${from},${to},${arc}`, () => {
    const down = from * Math.PI;
    const span = (to - from) * Math.PI;
    return new SphereGeometry(r, 28, 12, (Math.PI - arc) / 2, arc, down, span);
  });

/** A ring of radius r standing upright, or the part of it that `arc` covers, from +x upward. */
export const gTorus = (r: number, tube: number, s: number, arc = Math.PI * 2) =>
  shared(`t${r},${tube},${s},${arc}`, () => new TorusGeometry(r, tube, 7, s, arc));

/** A flat ring of radius 1 on the ground, scaled to size by its users. */
export const ringGeo = () =>
  shared('ring', () => new RingGeometry(0.86, 1, 44).rotateX(-Math.PI / 2));

/** A flat disc of radius 1 on the ground. */
export const discGeo = () => shared('disc', () => new CircleGeometry(1, 40).rotateX(-Math.PI / 2));

/** The radius of a turned body at each height, along its outline. */
export type Profile = readonly (readonly [radius: number, height: number])[];

/** A new body turned about the upright axis, or the part of it that `arc` covers from `from`. */
export const turned = (profile: Profile, sides = 24, from?: number, arc?: number) =>
  new LatheGeometry(
    profile.map(([r, y]) => new Vector2(r, y)),
    sides,
    from,
    arc,
  );

const p = new Vector3();

/** A new shape with each of its points moved; where that turns its faces, work out the normals anew. */
export function bent<G extends BufferGeometry>(shape: G, move: (point: Vector3) => void): G {
  const points = shape.getAttribute('position');
  for (let i = 0; i < points.count; i++) {
    move(p.fromBufferAttribute(points, i));
    points.setXYZ(i, p.x, p.y, p.z);
  }
  return shape;
}
