import { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { damp } from '../engine/core/maths';
import { view } from '../engine/core/page';
import type { Pos } from '../engine/core/points';
import { camera } from '../engine/core/stage';
import { cameraShake } from '../engine/effects/shake';
import { toast } from '../farm/page';
import { inside, player } from '../farm/player';
import { cameraYaw } from '../farm/walking';
import { saveSettings, settings } from './settings';

/** Camera distances, in the order in which the V key switches them. */
export const ZOOMS = [
  { distanceFactor: 1, name: 'normal' },
  { distanceFactor: 1.55, name: 'longe' },
  { distanceFactor: 0.62, name: 'perto' },
] as const;

/** Returns the selected camera distance. */
export const currentZoom = () => ZOOMS[settings.zoom];

/** Current position of the camera, and the point it looks at. Both move towards their goals. */
const currentPosition = new Vector3(0, 8, 17);
const currentLookTarget = new Vector3(-1.9, 1.7, 0);
const goalPosition = new Vector3();
const goalLookTarget = new Vector3();

/** The point that the start screen shows: the field in front of the first house. */
const MENU_LOOK_TARGET = new Vector3(-1.9, 1.7, 0);

const menuCamera = {
  /** phase of the camera's slow movement to and fro */
  swingPhase: 0,
  /** how far the picture is shifted to make room for the start screen's card, from 0 to 1 */
  shiftShare: 1,
};

/** A place on the farm that the camera shows instead of the player, or null. */
export const cameraOverride = { target: null as Pos | null };

/** Writes the camera's goal position, and the point that the camera should look at, into the two vectors. */
export const camGoal = hook((position: Vector3, lookTarget: Vector3): void => {
  const { x, z } = cameraOverride.target ?? player.pos;
  if (inside.place?.placeCamera) {
    inside.place.placeCamera(position, lookTarget, currentZoom().distanceFactor);
    return;
  }
  const distanceFactor = view.portraitFactor * currentZoom().distanceFactor;
  position.set(x, 12 * distanceFactor, z + 9.5 * distanceFactor);
  lookTarget.set(x, 1, z);
});

cameraYaw.answer(() =>
  Math.atan2(goalPosition.x - goalLookTarget.x, goalPosition.z - goalLookTarget.z),
);

/** Moves the camera to its goal at once, without a transition: after a door, after loading a farm, or on a visit. */
export const snapCamera = () => camGoal(currentPosition, currentLookTarget);

export function cycleZoom(): void {
  settings.zoom = ((settings.zoom + 1) % ZOOMS.length) as 0 | 1 | 2;
  saveSettings();
  toast(`Câmera: ${currentZoom().name}`);
}

/** How far the picture is shifted to the right and up, as shares of the window, to make room for a panel or card. */
export interface ViewShift {
  right: number;
  up: number;
}

/**
 * Returns how far the picture is shifted during play. Modules wrap this hook to keep something in view, such as both
 * speakers of a conversation.
 */
export const viewShiftInPlay = hook((): ViewShift => NO_SHIFT);
const NO_SHIFT: ViewShift = { right: 0, up: 0 };
/** How far the picture is shifted at the moment, on its way to the goal. */
const currentViewShift = { ...NO_SHIFT };

/** Distance in metres at which the camera counts as having reached its goal: less than a pixel. */
const ARRIVAL_DISTANCE = 0.001;

function moveTowards(point: Vector3, goal: Vector3, share: number) {
  if (point.distanceToSquared(goal) < ARRIVAL_DISTANCE ** 2) point.copy(goal);
  else point.lerp(goal, share);
}

export function updateCamera(dt: number): void {
  updateShift(dt);
  if (game.state === 'menu' && !inside.isAwayFromFarm) {
    if (!view.prefersReducedMotion) menuCamera.swingPhase += 0.1 * dt;
    const angle = 0.05 + 0.19 * Math.sin(menuCamera.swingPhase);
    const distance = 13.6 * view.portraitFactor;
    goalLookTarget.copy(MENU_LOOK_TARGET);
    goalPosition
      .set(distance * Math.sin(angle), 0.36 * distance, distance * Math.cos(angle))
      .add(MENU_LOOK_TARGET);
    currentPosition.lerp(goalPosition, damp(2, dt));
    currentLookTarget.lerp(goalLookTarget, damp(4, dt));
  } else {
    camGoal(goalPosition, goalLookTarget);
    moveTowards(currentPosition, goalPosition, damp(5, dt));
    moveTowards(currentLookTarget, goalLookTarget, damp(8, dt));
  }
  camera.position.copy(currentPosition);
  if (cameraShake.strength > 0) {
    const shakeDistance = cameraShake.strength ** 2 * 0.5;
    camera.position.x += (Math.random() - 0.5) * shakeDistance;
    camera.position.y += (Math.random() - 0.5) * shakeDistance;
    cameraShake.strength = Math.max(0, cameraShake.strength - 2.5 * dt);
  }
  camera.lookAt(currentLookTarget);
  // rendering also does this, but the search for the thing under the pointer runs before that
  camera.updateMatrixWorld();
}

/**
 * Returns the shift that makes room for the start screen's card: at the left or, on an upright phone, at the bottom.
 */
function shiftForMenuCard(): ViewShift {
  const { width, height } = view;
  if (width <= 640) return { right: 0, up: 0.2 };
  return { right: height < 560 ? 0.24 : 0.19, up: 0 }; // the card is wider on a phone held sideways
}

/** Distance to the goal, as a share of the window, at which the picture's shift counts as finished. */
const SHIFT_TOLERANCE = 0.002;

/** Moves the picture's shift towards its goal. */
function updateShift(dt: number) {
  const isInMenu = game.state === 'menu';
  menuCamera.shiftShare +=
    ((isInMenu ? 1 : 0) - menuCamera.shiftShare) * damp(isInMenu ? 3 : 6, dt);
  if (!isInMenu && menuCamera.shiftShare < 0.01) menuCamera.shiftShare = 0;
  const goalShift = isInMenu ? NO_SHIFT : viewShiftInPlay();
  const share = view.prefersReducedMotion ? 1 : damp(3.5, dt);
  for (const direction of ['right', 'up'] as const) {
    currentViewShift[direction] += (goalShift[direction] - currentViewShift[direction]) * share;
    if (Math.abs(goalShift[direction] - currentViewShift[direction]) < SHIFT_TOLERANCE)
      currentViewShift[direction] = goalShift[direction];
  }
  const menuShift = shiftForMenuCard();
  const right = menuShift.right * menuCamera.shiftShare + currentViewShift.right;
  const up = menuShift.up * menuCamera.shiftShare + currentViewShift.up;
  const { width, height } = view;
  if (right || up) camera.setViewOffset(width, height, -right * width, up * height, width, height);
  else if (camera.view?.enabled) camera.clearViewOffset();
}
