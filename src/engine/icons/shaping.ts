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

/** Makes a group and calls `addParts` to fill it, with the farm's materials. */
export function plainIcon(
  addParts: (group: Group, palette: ReturnType<typeof mats>) => void,
): Group {
  const group = new Group();
  addParts(group, mats());
  return group;
}

/** Adds a mesh to `parent`, with its position, scale and rotation. */
export function addPart(
  parent: Object3D,
  geometry: BufferGeometry,
  material: Material,
  position: Vec3 = [0, 0, 0],
  scale: number | Vec3 = 1,
  rotation: Vec3 = [0, 0, 0],
): Mesh {
  const mesh = add(parent, geometry, material, ...position, false);
  mesh.rotation.set(...rotation);
  if (typeof scale === 'number') mesh.scale.setScalar(scale);
  else mesh.scale.set(...scale);
  return mesh;
}

/** A sphere with radius 1, to be scaled. */
export const unitSphere = () => ball(1);

/** A sphere with radius 1 and fewer triangles, for small things such as kernels, speckles and berries. */
export const lowPolySphere = () => ball(1, 10, 8);

/** A ring with radius 1 that lies flat. */
export const horizontalTorus = (tubeRadius: number) =>
  sharedGeometry(`hoop${tubeRadius}`, () =>
    new TorusGeometry(1, tubeRadius, 8, 32).rotateX(Math.PI / 2),
  );

/** A pointed leaf: 1 high, with its foot at the origin, 0.6 wide and thin along z. */
export const leafGeometry = () =>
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

/** A cord through the points. */
export const cordGeometry = (points: readonly Vec3[], radius: number) =>
  new TubeGeometry(new CatmullRomCurve3(points.map((p) => new Vector3(...p))), 28, radius, 8);

/** A flat piece that lies on the ground, with a smooth outline through the points. */
export function slabGeometry(
  outline: readonly (readonly [number, number])[],
  thickness: number,
  bevel = 0.03,
) {
  const curve = new CatmullRomCurve3(
    outline.map(([x, z]) => new Vector3(x, -z, 0)),
    true,
  );
  const geometry = new Shape(curve.getPoints(outline.length * 5).map((p) => new Vector2(p.x, p.y)));
  return new ExtrudeGeometry(geometry, {
    depth: thickness,
    bevelSize: bevel,
    bevelThickness: bevel,
    bevelSegments: 2,
  }).rotateX(-Math.PI / 2);
}

/** Returns angles that are spread evenly around a circle. */
export const evenAngles = (count: number, startAngle = 0) =>
  Array.from({ length: count }, (_, i) => startAngle + (i * Math.PI * 2) / count);

/** Returns points that are spread evenly over a sphere with radius 1. */
export const spherePoints = (count: number) =>
  Array.from({ length: count }, (_, i): Vec3 => {
    const y = 1 - (2 * i + 1) / count;
    const radius = Math.sqrt(1 - y * y);
    return [Math.cos(i * 2.39996) * radius, y, Math.sin(i * 2.39996) * radius];
  });
