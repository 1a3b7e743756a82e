import {
  type BufferGeometry,
  Color,
  type ColorRepresentation,
  InstancedBufferAttribute,
  InstancedMesh,
  type MeshStandardMaterial,
  Object3D,
} from 'three';
import { stdMat } from '../core/meshes';
import { scene } from '../core/stage';

export type Instances = InstancedMesh<BufferGeometry, MeshStandardMaterial>;

const place = new Object3D();
const tint = new Color();

/**
 * One shape drawn many times on the farm, in one go. Each instance has its own colour,
 * at first `color`; the material stays white, so that seasons can tint the whole.
 */
export function makeInst(
  geo: BufferGeometry,
  color: ColorRepresentation,
  count: number,
  shadow: boolean,
): Instances {
  const room = Math.max(1, count);
  const im: Instances = new InstancedMesh(geo, stdMat(0xffffff), room);
  im.count = count;
  im.castShadow = shadow;
  im.frustumCulled = false;
  im.instanceColor = new InstancedBufferAttribute(new Float32Array(room * 3), 3);
  tint.set(color);
  for (let i = 0; i < room; i++) im.setColorAt(i, tint);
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
  place.position.set(x, y, z);
  place.rotation.set(rx, ry, rz);
  place.scale.set(sx || 0.0001, sy || 0.0001, sz || 0.0001);
  place.updateMatrix();
  im.setMatrixAt(i, place.matrix);
  if (color !== undefined) im.setColorAt(i, tint.set(color));
}

/** Shows what `setInst` wrote. */
export function finishInst(im: Instances): void {
  im.instanceMatrix.needsUpdate = true;
  if (im.instanceColor) im.instanceColor.needsUpdate = true;
}

/** Takes the whole out of the farm. Its shape is shared and stays. */
export function dropInst(im: Instances): void {
  im.removeFromParent();
  im.material.dispose();
  im.dispose();
}
