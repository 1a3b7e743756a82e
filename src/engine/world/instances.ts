import {
  BufferAttribute,
  type BufferGeometry,
  Color,
  type ColorRepresentation,
  InstancedBufferAttribute,
  InstancedMesh,
  type MeshStandardMaterial,
  Object3D,
  Sphere,
  Vector4,
} from 'three';
import { stdMat } from '../core/meshes';
import { scene } from '../core/stage';
import type { Rect } from './land';
import { shadowMaterials } from './shadows';

/** Data of all instances, by their number. The mesh itself holds only those that are drawn now. */
interface InstanceData {
  /** only instances with a number below this may be drawn */
  most: number;
  places: BufferAttribute;
  colors: BufferAttribute;
  /** distance in metres from the geometry's origin to its farthest point */
  reach: number;
  /** bounding sphere of each: its centre, and its radius as w, which is 0 for a hidden one */
  balls: Vector4[];
  /** number of things that stand on each and hide it */
  under: Uint8Array;
  /** the mesh holds just the instances that are in view */
  inSight: boolean;
}

export type Instances = InstancedMesh<BufferGeometry, MeshStandardMaterial> & {
  rows: InstanceData;
  instanceColor: InstancedBufferAttribute;
};

/** All instanced meshes of the farm. */
export const instancedMeshes = new Set<Instances>();

const transform = new Object3D();
const tint = new Color();

/**
 * Adds an instanced mesh to the farm: many copies of a geometry in one draw call. Each instance has its own colour, at
 * first `color`; the material stays white, so that the seasons can tint all of them.
 */
export function makeInst(
  geo: BufferGeometry,
  color: ColorRepresentation,
  count: number,
  shadow: boolean,
): Instances {
  const room = Math.max(1, count);
  if (!geo.boundingSphere) geo.computeBoundingSphere();
  const { center, radius } = geo.boundingSphere ?? new Sphere();
  const rows: InstanceData = {
    most: count,
    reach: center.length() + radius,
    places: new BufferAttribute(new Float32Array(room * 16), 16),
    colors: new BufferAttribute(new Float32Array(room * 3), 3),
    balls: Array.from({ length: room }, () => new Vector4(0, 0, 0, 0)),
    under: new Uint8Array(room),
    inSight: false,
  };
  tint.set(color);
  for (let i = 0; i < room; i++) tint.toArray(rows.colors.array, i * 3);
  const vertexColors = geo.hasAttribute('color');
  const im: Instances = Object.assign(
    new InstancedMesh(geo, stdMat(0xffffff, { vertexColors }), room),
    {
      rows,
      instanceColor: new InstancedBufferAttribute(new Float32Array(room * 3), 3),
    },
  );
  im.count = 0;
  im.castShadow = shadow;
  im.frustumCulled = false;
  im.customDepthMaterial = shadowMaterials().tinted;
  instancedMeshes.add(im);
  scene.add(im);
  return im;
}

/** Places instance i. A scale of 0 hides it; it keeps its number. */
export function setInst(
  im: Instances,
  i: number,
  x: number,
  y: number,
  z: number,
  sx: number,
  sy: number,
  sz: number,
  ry = 0,
  color?: ColorRepresentation,
  rx = 0,
  rz = 0,
): void {
  const { places, colors, balls, reach } = im.rows;
  const ball = balls[i];
  if (!ball) return;
  if (color !== undefined) tint.set(color).toArray(colors.array, i * 3);
  ball.w = 0;
  if (!sx || !sy || !sz) return;
  transform.position.set(x, y, z);
  transform.rotation.set(rx, ry, rz);
  transform.scale.set(sx, sy, sz);
  transform.updateMatrix();
  transform.matrix.toArray(places.array, i * 16);
  ball.set(x, y, z, reach * Math.max(sx, sy, sz));
}

/** Hides the instances in a rectangle because something is built there, or shows them again when it is gone. */
export function coverInst(im: Instances, { x0, x1, z0, z1 }: Rect, on: boolean): void {
  const { balls, under } = im.rows;
  balls.forEach((ball, i) => {
    if (ball.x < x0 || ball.x > x1 || ball.z < z0 || ball.z > z1) return;
    under[i] = Math.max(0, (under[i] ?? 0) + (on ? 1 : -1));
  });
  im.rows.inSight = false;
}

/** Shows what `setInst` has changed. */
export function finishInst(im: Instances): void {
  im.rows.inSight = false;
  drawInst(im, () => true);
}

/** Shows only the first n instances. */
export function showInst(im: Instances, n: number): void {
  im.rows.most = n;
  finishInst(im);
}

/** Fills the mesh with the instances that aren't hidden and for which `seen` is true. */
export function drawInst(im: Instances, seen: (ball: Vector4) => boolean): void {
  const { instanceMatrix, instanceColor } = im;
  const { most, places, colors, balls, under } = im.rows;
  im.count = 0;
  for (let i = 0; i < most; i++) {
    const ball = balls[i];
    if (!ball?.w || under[i] || !seen(ball)) continue;
    instanceMatrix.copyAt(im.count, places, i);
    instanceColor.copyAt(im.count, colors, i);
    im.count++;
  }
  if (!im.count) return;
  for (const drawn of [instanceMatrix, instanceColor]) {
    drawn.clearUpdateRanges();
    drawn.addUpdateRange(0, im.count * drawn.itemSize);
    drawn.needsUpdate = true;
  }
}

/** Removes an instanced mesh from the farm. Its geometry is shared, and stays. */
export function dropInst(im: Instances): void {
  instancedMeshes.delete(im);
  im.removeFromParent();
  im.material.dispose();
  im.dispose();
}
