import '../core/colours';
import {
  type BufferGeometry,
  CatmullRomCurve3,
  type ColorRepresentation,
  ExtrudeGeometry,
  Group,
  LatheGeometry,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Object3D,
  Shape,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three';
import { shared } from '../core/shapes';
import { mats } from '../models/palette';

// What the small models are made with that exist only to be photographed.

export type Trio = readonly [x: number, y: number, z: number];

/** A new smooth-shaded material: round things look round at any size. */
export const itemMat = (color: ColorRepresentation, extra?: MeshStandardMaterialParameters) =>
  new MeshStandardMaterial({ color, roughness: 0.8, metalness: 0, ...extra });

/** A new group that `fill` has put its parts into, with the farm's palette at hand. */
export function plainIcon(fill: (g: Group, palette: ReturnType<typeof mats>) => void): Group {
  const g = new Group();
  fill(g, mats());
  return g;
}

/** A new mesh in `parent`: where it stands, how large it is, how it is turned. */
export function put(
  parent: Object3D,
  shape: BufferGeometry,
  mat: Material,
  at: Trio = [0, 0, 0],
  size: number | Trio = 1,
  turn: Trio = [0, 0, 0],
): Mesh {
  const mesh = new Mesh(shape, mat);
  mesh.position.set(...at);
  mesh.rotation.set(...turn);
  if (typeof size === 'number') mesh.scale.setScalar(size);
  else mesh.scale.set(...size);
  parent.add(mesh);
  return mesh;
}

/** A new group in `parent`: a small space of its own, placed and turned. */
export function nook(
  parent: Object3D,
  at: Trio = [0, 0, 0],
  turn: Trio = [0, 0, 0],
  size = 1,
): Group {
  const g = new Group();
  g.position.set(...at);
  g.rotation.set(...turn);
  g.scale.setScalar(size);
  parent.add(g);
  return g;
}

/** The ball of radius 1 that everything round is scaled from. */
export const orb = () => shared('orb', () => new SphereGeometry(1, 20, 14));

/** A ball of small parts: kernels, speckles, berries. */
export const bead = () => shared('bead', () => new SphereGeometry(1, 10, 8));

/** A ring of radius 1 lying on the ground; `thick` is its tube's radius as a share of that. */
export const hoop = (thick: number) =>
  shared(`hoop${thick}`, () => new TorusGeometry(1, thick, 8, 32).rotateX(Math.PI / 2));

/** A pointed leaf, 1 long from its foot at the origin up to its tip, 0.6 wide and thin along z. */
export const blade = () =>
  shared('blade', () =>
    turned(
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

/** A body turned on a lathe from its profile of [radius, height]. */
export const turned = (profile: readonly (readonly [number, number])[], sides = 24) =>
  new LatheGeometry(
    profile.map(([r, y]) => new Vector2(r, y)),
    sides,
  );

/** A flat piece with a soft outline through the points, lying on the ground. */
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

/** The angles of n things around a circle. */
export const around = (n: number, from = 0) =>
  Array.from({ length: n }, (_, i) => from + (i * Math.PI * 2) / n);

/** n points spread evenly over a ball of radius 1. */
export const overBall = (n: number) =>
  Array.from({ length: n }, (_, i): Trio => {
    const y = 1 - (2 * i + 1) / n;
    const r = Math.sqrt(1 - y * y);
    return [Math.cos(i * 2.39996) * r, y, Math.sin(i * 2.39996) * r];
  });
