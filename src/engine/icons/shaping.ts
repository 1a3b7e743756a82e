import {
  type BufferGeometry,
  CatmullRomCurve3,
  ExtrudeGeometry,
  Group,
  type Material,
  type Mesh,
  type Object3D,
  Shape,
  TorusGeometry,
  TubeGeometry,
  Vector2,
  Vector3,
} from 'three';
import { add, type Vec3 } from '../core/meshes';
import { ball, latheGeometry, sharedGeometry } from '../core/shapes';
import { mats } from '../models/palette';

// Helpers to build the small models that are only rendered as icons.

/** Makes a group and lets `fill` add its parts, with the farm's palette. */
export function plainIcon(fill: (g: Group, palette: ReturnType<typeof mats>) => void): Group {
  const g = new Group();
  fill(g, mats());
  return g;
}

/** Adds a mesh to `parent`, with its position, scale and rotation. */
export function put(
  parent: Object3D,
  shape: BufferGeometry,
  mat: Material,
  at: Vec3 = [0, 0, 0],
  size: number | Vec3 = 1,
  turn: Vec3 = [0, 0, 0],
): Mesh {
  const mesh = add(parent, shape, mat, ...at, false);
  mesh.rotation.set(...turn);
  if (typeof size === 'number') mesh.scale.setScalar(size);
  else mesh.scale.set(...size);
  return mesh;
}

/** A sphere with radius 1, to be scaled. */
export const orb = () => ball(1);

/** The same with fewer triangles, for small things such as kernels, speckles and berries. */
export const bead = () => ball(1, 10, 8);

/** A ring with radius 1 that lies on the ground; `thick` is the radius of its tube. */
export const hoop = (thick: number) =>
  sharedGeometry(`hoop${thick}`, () => new TorusGeometry(1, thick, 8, 32).rotateX(Math.PI / 2));

/** A pointed leaf: 1 high, with its foot at the origin, 0.6 wide and thin along z. */
export const blade = () =>
  sharedGeometry('blade', () =>
    latheGeometry(
      [
        [0, 0],
        [0.13, 0.08],
        [0.27, 0.32],
        [0.3, 0.5],
        [0.2, 0.78],
        [0, 1],
      ],
      12,
    ).scale(1, 1, 0.24),
  );

/** A cord with radius r along the points. */
export const cord = (points: readonly Vec3[], r: number) =>
  new TubeGeometry(new CatmullRomCurve3(points.map((p) => new Vector3(...p))), 28, r, 8);

/** A flat piece that lies on the ground, with a smooth outline through the points. */
export function slab(outline: readonly (readonly [number, number])[], thick: number, round = 0.03) {
  const line = new CatmullRomCurve3(
    outline.map(([x, z]) => new Vector3(x, -z, 0)),
    true,
  );
  const shape = new Shape(line.getPoints(outline.length * 5).map((p) => new Vector2(p.x, p.y)));
  return new ExtrudeGeometry(shape, {
    depth: thick,
    bevelSize: round,
    bevelThickness: round,
    bevelSegments: 2,
  }).rotateX(-Math.PI / 2);
}

/** Returns n angles, spread evenly around a circle. */
export const around = (n: number, from = 0) =>
  Array.from({ length: n }, (_, i) => from + (i * Math.PI * 2) / n);

/** Returns n points, spread evenly over a sphere with radius 1. */
export const overBall = (n: number) =>
  Array.from({ length: n }, (_, i): Vec3 => {
    const y = 1 - (2 * i + 1) / n;
    const r = Math.sqrt(1 - y * y);
    return [Math.cos(i * 2.39996) * r, y, Math.sin(i * 2.39996) * r];
  });
