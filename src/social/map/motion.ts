import { hook } from '../../engine/core/hook';
import { clamp, easeOut, lerp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { clampToLimits, mapCamera } from './camera';

// The map is drawn only while something moves.

/** Draws one frame of the map. This is a hook that `renderer.ts` answers, because `renderer.ts` imports this module. */
export const drawMap = hook((): void => {});

/** Maximum speed after a flick, in metres per ms. */
const MAX_GLIDE_SPEED = 0.25;
/** Speed below which the map stops gliding, in metres per ms. */
const MIN_GLIDE_SPEED = 0.002;

/** How the map is moving now. */
export const mapMotion = {
  /** true while the map is being dragged */
  isDragged: false,
  /** speed at which the map glides after a flick, in metres per ms */
  glideSpeed: { x: 0, z: 0 } as Pos,
  /** the camera's flight to a farm: its start and duration are in ms */
  flight: null as { from: Pos; to: Pos; startTime: number; duration: number } | null,
  /** id of the requested animation frame; 0 for none */
  requestedFrame: 0,
  /** time of the last frame, in ms; 0 after a pause */
  lastFrameTime: 0,
};

export function stopMotion(): void {
  mapMotion.glideSpeed = { x: 0, z: 0 };
  mapMotion.flight = null;
}

/** True while the map is dragged, glides or flies to a farm. */
export const isMapMoving = () =>
  mapMotion.isDragged || !!mapMotion.flight || !!(mapMotion.glideSpeed.x || mapMotion.glideSpeed.z);

export function flyCameraTo(to: Pos): void {
  stopMotion();
  const from = { ...mapCamera.target };
  const distance = Math.hypot(to.x - from.x, to.z - from.z);
  mapMotion.flight = {
    from,
    to,
    startTime: performance.now(),
    duration: 300 + Math.min(700, 3 * distance),
  };
  requestFrame();
}

/** Lets the map glide on after the player has let go of it, at this speed in metres per ms. */
export function startGlide({ x, z }: Pos): void {
  mapMotion.glideSpeed = {
    x: clamp(x, -MAX_GLIDE_SPEED, MAX_GLIDE_SPEED),
    z: clamp(z, -MAX_GLIDE_SPEED, MAX_GLIDE_SPEED),
  };
  requestFrame();
}

export function requestFrame(): void {
  mapMotion.requestedFrame ||= requestAnimationFrame(continueMotion);
}

export function resetMotion(): void {
  cancelAnimationFrame(mapMotion.requestedFrame);
  setFields(mapMotion, { requestedFrame: 0, lastFrameTime: 0, isDragged: false });
  stopMotion();
}

/** Moves the map by one frame, draws it, and requests the next frame if the map is still moving. */
function continueMotion(now: number) {
  const elapsed = mapMotion.lastFrameTime ? clamp(now - mapMotion.lastFrameTime, 0, 50) : 16;
  mapMotion.requestedFrame = 0;
  mapMotion.lastFrameTime = now;
  const isStillMoving = mapMotion.flight
    ? continueFlight(mapMotion.flight)
    : continueGlide(elapsed);
  const wasBeyondLimits = clampToLimits();
  if (wasBeyondLimits.x) mapMotion.glideSpeed.x = 0;
  if (wasBeyondLimits.z) mapMotion.glideSpeed.z = 0;
  drawMap();
  if (isStillMoving) requestFrame();
  else if (!mapMotion.requestedFrame) mapMotion.lastFrameTime = 0;
}

function continueFlight({
  from,
  to,
  startTime,
  duration,
}: NonNullable<typeof mapMotion.flight>): boolean {
  const progress = clamp((performance.now() - startTime) / duration, 0, 1);
  mapCamera.target.x = lerp(from.x, to.x, easeOut(progress));
  mapCamera.target.z = lerp(from.z, to.z, easeOut(progress));
  if (progress === 1) mapMotion.flight = null;
  return progress < 1;
}

function continueGlide(elapsed: number): boolean {
  const { glideSpeed } = mapMotion;
  if (mapMotion.isDragged || !(glideSpeed.x || glideSpeed.z)) return false;
  mapCamera.target.x += glideSpeed.x * elapsed;
  mapCamera.target.z += glideSpeed.z * elapsed;
  const slowdown = 0.004 ** (elapsed / 1000);
  glideSpeed.x *= slowdown;
  glideSpeed.z *= slowdown;
  if (Math.hypot(glideSpeed.x, glideSpeed.z) >= MIN_GLIDE_SPEED) return true;
  stopMotion();
  return false;
}
