import {
  BoxGeometry,
  type BufferGeometry,
  CircleGeometry,
  ConeGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  RingGeometry,
  SphereGeometry,
} from 'three';

/** Every shared shape by its key. Nothing ever leaves it, so its shapes are never freed. */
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

export const gCone = (r: number, h: number, s: number) =>
  shared(`n${r},${h},${s}`, () => new ConeGeometry(r, h, s));

/** A flat ring of radius 1 on the ground, scaled to size by its users. */
export const ringGeo = () =>
  shared('ring', () => new RingGeometry(0.86, 1, 44).rotateX(-Math.PI / 2));

/** A flat disc of radius 1 on the ground. */
export const discGeo = () => shared('disc', () => new CircleGeometry(1, 40).rotateX(-Math.PI / 2));

/** A ball of w by h segments. */
export const gBall = (r: number, w = 20, h = 14) =>
  shared(`s${r},${w},${h}`, () => new SphereGeometry(r, w, h));
