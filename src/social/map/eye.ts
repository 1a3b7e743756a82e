import { PerspectiveCamera, Vector2, Vector3 } from 'three';
import { clamp, lerp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { touch } from '../../shell/controls/touch';
import { MUNDO } from '../world/state';

/** Height of the camera for each metre of its distance: it looks down at 50 degrees. */
const HEIGHT_PER_METRE = Math.sin((50 * Math.PI) / 180);
/** Horizontal offset of the camera for each metre of its distance. */
const OFFSET_PER_METRE = Math.cos((50 * Math.PI) / 180);
/** How many times farther away the camera is in the far view. */
export const FAR_FACTOR = 2.4;

/** The map's camera. */
export const eye = {
  camera: new PerspectiveCamera(32, 1, 20, 700),
  /** the ground point in the middle of the screen, and its limits */
  at: { x: 0, z: 0 } as Pos,
  lim: { x0: 0, x1: 0, z0: 0, z1: 0 },
  /** distance from that point to the camera, in metres */
  dist: 94,
  /** true in the far view; kept when the World is closed */
  far: false,
};

/** Points the camera at a ground point. */
export function lookAt({ x, z }: Pos, dist = eye.dist): void {
  const { camera } = eye;
  camera.position.set(x, HEIGHT_PER_METRE * dist, z + OFFSET_PER_METRE * dist);
  camera.lookAt(x, 0, z);
  camera.updateMatrixWorld();
}

/** Keeps the camera within its limits; returns for each axis whether it was beyond them. */
export function clampToLimits() {
  const { at, lim } = eye;
  const x = clamp(at.x, lim.x0, lim.x1);
  const z = clamp(at.z, lim.z0, lim.z1);
  const held = { x: x !== at.x, z: z !== at.z };
  set(at, { x, z });
  return held;
}

const p = new Vector3();

/**
 * How much of the screen a village covers from this distance: its largest x, and its highest and lowest y, from -1 to
 * 1.
 */
function villageExtent(dist: number) {
  lookAt({ x: 0, z: 0 }, dist);
  const half = ((touch.on ? 3 : 4) - 1) * 9 + 9;
  let side = 0;
  let top = -Infinity;
  let low = Infinity;
  for (const x of [-half, half]) {
    for (const y of [0, 10]) {
      for (const z of [-16.5, 17.9]) {
        p.set(x, y, z).project(eye.camera);
        side = Math.max(side, Math.abs(p.x));
        top = Math.max(top, p.y);
        low = Math.min(low, p.y);
      }
    }
  }
  return { side, top, low };
}

/** Sets the distance so that a village of three or four columns fits between the bars of the screen. */
export function fitCamera(w: number, h: number): void {
  const { camera } = eye;
  camera.aspect = w / h;
  camera.clearViewOffset();
  camera.updateProjectionMatrix();
  const [above, below] = h < 420 ? [104, 26] : [124, 40];
  const band = { top: 1 - (2 * above) / h, low: -1 + (2 * below) / h };
  let dist = 40;
  const fits = () => {
    const { side, top, low } = villageExtent(dist);
    return side < 0.96 && top - low < band.top - band.low;
  };
  while (dist < 400 && !fits()) dist += 2;
  eye.dist = dist * (eye.far ? FAR_FACTOR : 1);
  const { top, low } = villageExtent(eye.dist);
  const up = ((band.top + band.low - top - low) / 2) * (h / 2);
  camera.setViewOffset(w, h, 0, up, w, h);
}

const ray = new Vector3();

/** The ground point at a position on the screen, which is given from -1 to 1; null above the horizon. */
export function groundAtScreen(x: number, y: number): Pos | null {
  const { position } = eye.camera;
  ray.set(x, y, 0.5).unproject(eye.camera).sub(position);
  if (ray.y >= -1e-4) return null;
  const k = -position.y / ray.y;
  return { x: position.x + k * ray.x, z: position.z + k * ray.z };
}

/** The ground under a pixel of the window. */
export function groundAtPixel(clientX: number, clientY: number): Pos | null {
  const screen = MUNDO.mapa?.getBoundingClientRect();
  if (!screen?.width || !screen.height) return null;
  const x = (clientX - screen.left) / screen.width;
  const y = (clientY - screen.top) / screen.height;
  return groundAtScreen(lerp(-1, 1, x), lerp(1, -1, y));
}

const screenPoint = new Vector2();

/** Position of a point of the map on a screen of this size, in pixels; null if it is behind the camera. */
export function projectToScreen(
  x: number,
  y: number,
  z: number,
  w: number,
  h: number,
): Vector2 | null {
  p.set(x, y, z).project(eye.camera);
  return p.z < 1 ? screenPoint.set(((p.x + 1) / 2) * w, ((1 - p.y) / 2) * h) : null;
}
