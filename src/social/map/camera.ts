import { PerspectiveCamera, Vector2, Vector3 } from 'three';
import { clamp, lerp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { touch } from '../../shell/controls/touch';
import { MUNDO } from '../world/state';

/** Height of the camera for each metre of its distance: it looks down at 50 degrees. */
const HEIGHT_PER_DISTANCE = Math.sin((50 * Math.PI) / 180);
/** Horizontal offset of the camera for each metre of its distance. */
const OFFSET_PER_DISTANCE = Math.cos((50 * Math.PI) / 180);
/** How many times farther away the camera is in the far view. */
export const FAR_VIEW_FACTOR = 2.4;

/** The map's camera. */
export const mapCamera = {
  camera: new PerspectiveCamera(32, 1, 20, 700),
  /** the ground point in the middle of the screen */
  target: { x: 0, z: 0 } as Pos,
  /** the area in which that point must stay */
  limits: { x0: 0, x1: 0, z0: 0, z1: 0 },
  /** distance from that point to the camera, in metres */
  distance: 94,
  /** true in the far view; kept when the map is closed */
  isFar: false,
};

/** Points the camera at a ground point. */
export function pointCameraAt({ x, z }: Pos, distance = mapCamera.distance): void {
  const { camera } = mapCamera;
  camera.position.set(x, HEIGHT_PER_DISTANCE * distance, z + OFFSET_PER_DISTANCE * distance);
  camera.lookAt(x, 0, z);
  camera.updateMatrixWorld();
}

/** Keeps the camera within its limits; returns for each axis whether it was beyond them. */
export function clampToLimits() {
  const { target, limits } = mapCamera;
  const x = clamp(target.x, limits.x0, limits.x1);
  const z = clamp(target.z, limits.z0, limits.z1);
  const isClamped = { x: x !== target.x, z: z !== target.z };
  setFields(target, { x, z });
  return isClamped;
}

const projectedPoint = new Vector3();

/**
 * Returns how much of the screen a village covers when the camera is this far away, in screen coordinates from -1 to 1.
 */
function villageExtentOnScreen(distance: number) {
  pointCameraAt({ x: 0, z: 0 }, distance);
  const halfWidth = ((touch.on ? 3 : 4) - 1) * 9 + 9;
  let maxX = 0;
  let maxY = -Infinity;
  let minY = Infinity;
  for (const x of [-halfWidth, halfWidth]) {
    for (const y of [0, 10]) {
      for (const z of [-16.5, 17.9]) {
        projectedPoint.set(x, y, z).project(mapCamera.camera);
        maxX = Math.max(maxX, Math.abs(projectedPoint.x));
        maxY = Math.max(maxY, projectedPoint.y);
        minY = Math.min(minY, projectedPoint.y);
      }
    }
  }
  return { maxX, maxY, minY };
}

/**
 * Sets the camera's distance so that a village, three or four farms wide, fits between the bars at the top and bottom
 * of the screen.
 */
export function fitCamera(width: number, height: number): void {
  const { camera } = mapCamera;
  camera.aspect = width / height;
  camera.clearViewOffset();
  camera.updateProjectionMatrix();
  const [topMargin, bottomMargin] = height < 420 ? [104, 26] : [124, 40];
  const visibleRange = {
    maxY: 1 - (2 * topMargin) / height,
    minY: -1 + (2 * bottomMargin) / height,
  };
  let distance = 40;
  const fits = () => {
    const { maxX, maxY, minY } = villageExtentOnScreen(distance);
    return maxX < 0.96 && maxY - minY < visibleRange.maxY - visibleRange.minY;
  };
  while (distance < 400 && !fits()) distance += 2;
  mapCamera.distance = distance * (mapCamera.isFar ? FAR_VIEW_FACTOR : 1);
  const { maxY: villageMaxY, minY: villageMinY } = villageExtentOnScreen(mapCamera.distance);
  const verticalShift =
    ((visibleRange.maxY + visibleRange.minY - villageMaxY - villageMinY) / 2) * (height / 2);
  camera.setViewOffset(width, height, 0, verticalShift, width, height);
}

const ray = new Vector3();

/** Returns the ground point at a screen position, given from -1 to 1; null above the horizon. */
export function groundAtScreen(x: number, y: number): Pos | null {
  const { position } = mapCamera.camera;
  ray.set(x, y, 0.5).unproject(mapCamera.camera).sub(position);
  if (ray.y >= -1e-4) return null;
  const rayScale = -position.y / ray.y;
  return { x: position.x + rayScale * ray.x, z: position.z + rayScale * ray.z };
}

/** Returns the ground point under a pixel of the window; null above the horizon. */
export function groundAtPixel(clientX: number, clientY: number): Pos | null {
  const mapRect = MUNDO.mapLayer?.getBoundingClientRect();
  if (!mapRect?.width || !mapRect.height) return null;
  const x = (clientX - mapRect.left) / mapRect.width;
  const y = (clientY - mapRect.top) / mapRect.height;
  return groundAtScreen(lerp(-1, 1, x), lerp(1, -1, y));
}

const screenPoint = new Vector2();

/** Returns where a point of the map is on a screen of this size, in pixels; null if it is behind the camera. */
export function projectToScreen(
  x: number,
  y: number,
  z: number,
  width: number,
  height: number,
): Vector2 | null {
  projectedPoint.set(x, y, z).project(mapCamera.camera);
  return projectedPoint.z < 1
    ? screenPoint.set(((projectedPoint.x + 1) / 2) * width, ((1 - projectedPoint.y) / 2) * height)
    : null;
}
