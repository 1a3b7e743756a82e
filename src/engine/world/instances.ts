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

/** Data of all instances, by their index. The mesh itself contains only the instances that are drawn now. */
interface InstanceData {
  /** only instances with an index below this may be drawn */
  drawLimit: number;
  matrices: BufferAttribute;
  colors: BufferAttribute;
  /** distance in metres from the geometry's origin to its farthest point */
  reach: number;
  /** bounding sphere of each instance: its centre, and its radius as w, which is 0 if the instance is hidden */
  boundingSpheres: Vector4[];
  /** number of buildings and other things that cover each instance and hide it */
  coverCounts: Uint8Array;
  /** the mesh contains only instances that are in view; false if all have to be checked again */
  isCullingCurrent: boolean;
}

export type Instances = InstancedMesh<BufferGeometry, MeshStandardMaterial> & {
  data: InstanceData;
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
  geometry: BufferGeometry,
  color: ColorRepresentation,
  count: number,
  castsShadow: boolean,
): Instances {
  const capacity = Math.max(1, count);
  if (!geometry.boundingSphere) geometry.computeBoundingSphere();
  const { center, radius } = geometry.boundingSphere ?? new Sphere();
  const data: InstanceData = {
    drawLimit: count,
    reach: center.length() + radius,
    matrices: new BufferAttribute(new Float32Array(capacity * 16), 16),
    colors: new BufferAttribute(new Float32Array(capacity * 3), 3),
    boundingSpheres: Array.from({ length: capacity }, () => new Vector4(0, 0, 0, 0)),
    coverCounts: new Uint8Array(capacity),
    isCullingCurrent: false,
  };
  tint.set(color);
  for (let i = 0; i < capacity; i++) tint.toArray(data.colors.array, i * 3);
  const vertexColors = geometry.hasAttribute('color');
  const instances: Instances = Object.assign(
    new InstancedMesh(geometry, stdMat(0xffffff, { vertexColors }), capacity),
    {
      data,
      instanceColor: new InstancedBufferAttribute(new Float32Array(capacity * 3), 3),
    },
  );
  instances.count = 0;
  instances.castShadow = castsShadow;
  instances.frustumCulled = false;
  instances.customDepthMaterial = shadowMaterials().instancedWithColours;
  instancedMeshes.add(instances);
  scene.add(instances);
  return instances;
}

/**
 * Sets position, scale, rotation and colour of an instance. A scale of 0 hides it. The change shows after `finishInst`.
 */
export function setInst(
  instances: Instances,
  index: number,
  x: number,
  y: number,
  z: number,
  scaleX: number,
  scaleY: number,
  scaleZ: number,
  rotationY = 0,
  color?: ColorRepresentation,
  rotationX = 0,
  rotationZ = 0,
): void {
  const { matrices, colors, boundingSpheres, reach } = instances.data;
  const sphere = boundingSpheres[index];
  if (!sphere) return;
  if (color !== undefined) tint.set(color).toArray(colors.array, index * 3);
  sphere.w = 0;
  if (!scaleX || !scaleY || !scaleZ) return;
  transform.position.set(x, y, z);
  transform.rotation.set(rotationX, rotationY, rotationZ);
  transform.scale.set(scaleX, scaleY, scaleZ);
  transform.updateMatrix();
  transform.matrix.toArray(matrices.array, index * 16);
  sphere.set(x, y, z, reach * Math.max(scaleX, scaleY, scaleZ));
}

/** Hides the instances in a rectangle because something is built there, or shows them again when it is gone. */
export function coverInst(
  instances: Instances,
  { x0, x1, z0, z1 }: Rect,
  isCovered: boolean,
): void {
  const { boundingSpheres, coverCounts } = instances.data;
  boundingSpheres.forEach((sphere, i) => {
    if (sphere.x < x0 || sphere.x > x1 || sphere.z < z0 || sphere.z > z1) return;
    coverCounts[i] = Math.max(0, (coverCounts[i] ?? 0) + (isCovered ? 1 : -1));
  });
  instances.data.isCullingCurrent = false;
}

/** Shows what `setInst` has changed. */
export function finishInst(instances: Instances): void {
  instances.data.isCullingCurrent = false;
  fillInst(instances, () => true);
}

/** Shows only the first instances, up to the limit. */
export function limitInst(instances: Instances, limit: number): void {
  instances.data.drawLimit = limit;
  finishInst(instances);
}

/** Fills the mesh with the instances that aren't hidden and whose bounding sphere is visible. */
export function fillInst(instances: Instances, isVisible: (sphere: Vector4) => boolean): void {
  const { instanceMatrix, instanceColor } = instances;
  const { drawLimit, matrices, colors, boundingSpheres, coverCounts } = instances.data;
  instances.count = 0;
  for (let i = 0; i < drawLimit; i++) {
    const sphere = boundingSpheres[i];
    if (!sphere?.w || coverCounts[i] || !isVisible(sphere)) continue;
    instanceMatrix.copyAt(instances.count, matrices, i);
    instanceColor.copyAt(instances.count, colors, i);
    instances.count++;
  }
  if (!instances.count) return;
  for (const attribute of [instanceMatrix, instanceColor]) {
    attribute.clearUpdateRanges();
    attribute.addUpdateRange(0, instances.count * attribute.itemSize);
    attribute.needsUpdate = true;
  }
}

/** Removes an instanced mesh from the farm. Its geometry is shared, and stays. */
export function dropInst(instances: Instances): void {
  instancedMeshes.delete(instances);
  instances.removeFromParent();
  instances.material.dispose();
  instances.dispose();
}
