import { type BufferGeometry, type Camera, Frustum, Matrix4, type Plane, Vector4 } from 'three';
import type { Pos } from '../core/points';
import { SUN_OFF, scene } from '../core/stage';
import { fillInst, instancedMeshes } from './instances';

/** The area that a camera sees, with a margin around it. It stays valid until the camera has moved by that margin. */
export interface VisibleArea {
  /** width of the margin, in metres */
  margin: number;
  frustum: Frustum;
  /** the camera's world matrix when `frustum` was last computed */
  cameraMatrix: Matrix4;
  /** the camera's projection matrix at that time */
  projection: Matrix4;
  /** the sun's x position at that time; Infinity before the first time */
  sunX: number;
}

export const makeVisibleArea = (margin: number): VisibleArea => ({
  margin,
  frustum: new Frustum(),
  cameraMatrix: new Matrix4(),
  projection: new Matrix4(),
  sunX: Infinity,
});

/**
 * How far a camera may move (in metres) and turn (as the change of a number in its matrix) before its view is computed
 * again. Both limits are multiplied by the margin. The one for turning is lower, because turning moves distant objects
 * a lot.
 */
const MAX_CAMERA_CHANGE = { distance: 0.6, rotation: 0.004 };

function hasMatrixChanged(
  { elements: newElements }: Matrix4,
  { elements: oldElements }: Matrix4,
  margin: number,
): boolean {
  for (let i = 0; i < 16; i++) {
    const limit = margin * (i > 11 ? MAX_CAMERA_CHANGE.distance : MAX_CAMERA_CHANGE.rotation);
    if (Math.abs((newElements[i] as number) - (oldElements[i] as number)) > limit) return true;
  }
  return false;
}

const viewProjection = new Matrix4();

/** Updates what a camera sees. Returns true if it has changed, so that objects have to be culled again. */
export function updateVisibleArea(visibleArea: VisibleArea, camera: Camera): boolean {
  const { margin, frustum, cameraMatrix, projection } = visibleArea;
  const { matrixWorld, projectionMatrix, matrixWorldInverse } = camera;
  const isUnchanged =
    Math.abs(SUN_OFF.x - visibleArea.sunX) <= 1 &&
    !hasMatrixChanged(matrixWorld, cameraMatrix, margin) &&
    !hasMatrixChanged(projectionMatrix, projection, margin);
  if (isUnchanged) return false;
  cameraMatrix.copy(matrixWorld);
  projection.copy(projectionMatrix);
  visibleArea.sunX = SUN_OFF.x;
  frustum.setFromProjectionMatrix(
    viewProjection.multiplyMatrices(projectionMatrix, matrixWorldInverse),
  );
  return true;
}

/** True if a bounding sphere (radius as w) is in view or, with `withShadow`, its shadow on the ground. */
export function isSphereInView(
  { frustum, margin }: VisibleArea,
  { x, y, z, w: radius }: Vector4,
  withShadow: boolean,
): boolean {
  const { planes } = frustum;
  const shadowLength = withShadow ? (y + radius) / SUN_OFF.y : 0;
  for (let i = 0; i < planes.length; i++) {
    const { normal, constant } = planes[i] as Plane;
    const shadowOffset =
      -shadowLength * (normal.x * SUN_OFF.x + normal.y * SUN_OFF.y + normal.z * SUN_OFF.z);
    // how far the sphere's centre is inside this edge of the view, in metres; or its shadow, if that is further inside
    const distanceInside =
      normal.x * x + normal.y * y + normal.z * z + constant + Math.max(0, shadowOffset);
    if (distanceInside <= -radius - margin) return false;
  }
  return true;
}

/** True if a bounding sphere is completely in view. */
export function isSphereFullyInView(
  { frustum, margin }: VisibleArea,
  { x, y, z, w: radius }: Vector4,
): boolean {
  const { planes } = frustum;
  for (let i = 0; i < planes.length; i++) {
    const { normal, constant } = planes[i] as Plane;
    if (normal.x * x + normal.y * y + normal.z * z + constant <= radius - margin) return false;
  }
  return true;
}

const ORIGIN = { x: 0, y: 0, z: 0 };

/** Sets `sphere` to the bounding sphere of a geometry with this world matrix (the radius as w), and returns it. */
export function boundingSphereOf(
  { boundingSphere }: BufferGeometry,
  worldMatrix: Matrix4,
  sphere = new Vector4(),
): Vector4 {
  const { x, y, z } = boundingSphere?.center ?? ORIGIN;
  sphere.set(x, y, z, 1).applyMatrix4(worldMatrix);
  sphere.w = (boundingSphere?.radius ?? Infinity) * worldMatrix.getMaxScaleOnAxis();
  return sphere;
}

/**
 * The camera's view, for instanced plants and rocks. Its margin is wide, so that they rarely have to be checked again:
 * checking all of them takes longer than drawing a few that are out of view.
 */
const visibleAreaForPlants = makeVisibleArea(3);
const isPlantInSight = (sphere: Vector4) => isSphereInView(visibleAreaForPlants, sphere, false);
const isPlantOrShadowInSight = (sphere: Vector4) =>
  isSphereInView(visibleAreaForPlants, sphere, true);

/**
 * The camera's view, for animals and people. Its margin is small: checking them takes less time than animating some
 * that are out of view.
 */
const visibleAreaForWalkers = makeVisibleArea(1);
const walkerSphere = new Vector4();

/**
 * True if a person or animal of this height was in view, or nearly, in the farm's last frame. Others don't need to be
 * animated. Before the first frame, this is true for all.
 */
export const isInSight = ({ x, z }: Pos, height: number): boolean =>
  visibleAreaForWalkers.sunX === Infinity ||
  isSphereInView(visibleAreaForWalkers, walkerSphere.set(x, height / 2, z, 0.6 * height), true);

/** Culls the farm's instanced meshes: fills them with the instances that are in view or cast a shadow into it. */
export function cullInstances(camera: Camera): void {
  updateVisibleArea(visibleAreaForWalkers, camera);
  const hasViewChanged = updateVisibleArea(visibleAreaForPlants, camera);
  for (const instances of instancedMeshes) {
    if (instances.parent !== scene || (!hasViewChanged && instances.data.isCullingCurrent))
      continue;
    fillInst(instances, instances.castShadow ? isPlantOrShadowInSight : isPlantInSight);
    instances.data.isCullingCurrent = true;
  }
}
