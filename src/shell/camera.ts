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
import { cameraTurn } from '../farm/walking';
import { saveSettings, settings } from './settings';

/** Camera distances, in the order in which the key switches them. */
export const ZOOMS = [
  { k: 1, name: 'normal' },
  { k: 1.55, name: 'longe' },
  { k: 0.62, name: 'perto' },
] as const;

/** Returns the selected camera distance. */
export const currentZoom = () => ZOOMS[settings.zoom];

/** Current position of the camera, and the point it looks at. Both move towards their goals. */
const cameraAt = new Vector3(0, 8, 17);
const lookingAt = new Vector3(-1.9, 1.7, 0);
const goalAt = new Vector3();
const goalLook = new Vector3();

/** The point that the start screen shows: the field in front of the first house. */
const MENU_TARGET = new Vector3(-1.9, 1.7, 0);

const menu = {
  /** phase of the camera's slow movement to and fro */
  turn: 0,
  /** how far the picture is shifted to make room for the start screen's card, from 0 to 1 */
  shift: 1,
};

/** A place on the farm that the camera shows instead of the player, or null. */
export const glance = { at: null as Pos | null };

/** Writes the camera's goal position, and the point it should look at. */
export const camGoal = hook((pos: Vector3, lookAt: Vector3): void => {
  const { x, z } = glance.at ?? player.pos;
  if (inside.place?.camera) {
    inside.place.camera(pos, lookAt, currentZoom().k);
    return;
  }
  const far = view.upright * currentZoom().k;
  pos.set(x, 12 * far, z + 9.5 * far);
  lookAt.set(x, 1, z);
});

cameraTurn.answer(() => Math.atan2(goalAt.x - goalLook.x, goalAt.z - goalLook.z));

/** Moves the camera to its goal at once: after a door, a load or a visit. */
export const snapCamera = () => camGoal(cameraAt, lookingAt);

export function cycleZoom(): void {
  settings.zoom = ((settings.zoom + 1) % ZOOMS.length) as 0 | 1 | 2;
  saveSettings();
  toast(`Câmera: ${currentZoom().name}`);
}

/** How far the picture is shifted to make room for something over it: to the right and up, as shares of the window. */
export interface ViewShift {
  right: number;
  up: number;
}

/** Returns how far the picture is shifted during play. Modules that need a part of the screen wrap it. */
export const playShift = hook((): ViewShift => NO_SHIFT);
const NO_SHIFT: ViewShift = { right: 0, up: 0 };
/** The shift that has been reached so far. */
const shift = { ...NO_SHIFT };

/** Distance in metres at which the camera counts as having reached its goal: less than a pixel. */
const ARRIVAL_DISTANCE = 0.001;

function moveTowards(point: Vector3, goal: Vector3, share: number) {
  if (point.distanceToSquared(goal) < ARRIVAL_DISTANCE ** 2) point.copy(goal);
  else point.lerp(goal, share);
}

export function updateCamera(dt: number): void {
  updateShift(dt);
  if (game.state === 'menu' && !inside.indoors) {
    if (!view.reduceMotion) menu.turn += 0.1 * dt;
    const turn = 0.05 + 0.19 * Math.sin(menu.turn);
    const far = 13.6 * view.upright;
    goalLook.copy(MENU_TARGET);
    goalAt.set(far * Math.sin(turn), 0.36 * far, far * Math.cos(turn)).add(MENU_TARGET);
    cameraAt.lerp(goalAt, damp(2, dt));
    lookingAt.lerp(goalLook, damp(4, dt));
  } else {
    camGoal(goalAt, goalLook);
    moveTowards(cameraAt, goalAt, damp(5, dt));
    moveTowards(lookingAt, goalLook, damp(8, dt));
  }
  camera.position.copy(cameraAt);
  if (cameraShake.amount > 0) {
    const far = cameraShake.amount ** 2 * 0.5;
    camera.position.x += (Math.random() - 0.5) * far;
    camera.position.y += (Math.random() - 0.5) * far;
    cameraShake.amount = Math.max(0, cameraShake.amount - 2.5 * dt);
  }
  camera.lookAt(lookingAt);
  camera.updateMatrixWorld(); // the pointer's target is searched before the frame is rendered
}

/**
 * Returns the shift that makes room for the start screen's card: at the left or, on an upright phone, at the bottom.
 */
function cardShift(): ViewShift {
  const { W, H } = view;
  if (W <= 640) return { right: 0, up: 0.2 };
  return { right: H < 560 ? 0.24 : 0.19, up: 0 }; // the card is wider on a phone
}

/** Remaining shift that counts as none, as a share of the window. */
const ARRIVAL_SHIFT = 0.002;

/** Moves the picture's shift towards its goal. */
function updateShift(dt: number) {
  const start = game.state === 'menu';
  menu.shift += ((start ? 1 : 0) - menu.shift) * damp(start ? 3 : 6, dt);
  if (!start && menu.shift < 0.01) menu.shift = 0;
  const wanted = start ? NO_SHIFT : playShift();
  const share = view.reduceMotion ? 1 : damp(3.5, dt);
  for (const way of ['right', 'up'] as const) {
    shift[way] += (wanted[way] - shift[way]) * share;
    if (Math.abs(wanted[way] - shift[way]) < ARRIVAL_SHIFT) shift[way] = wanted[way];
  }
  const card = cardShift();
  const right = card.right * menu.shift + shift.right;
  const up = card.up * menu.shift + shift.up;
  const { W, H } = view;
  if (right || up) camera.setViewOffset(W, H, -right * W, up * H, W, H);
  else if (camera.view?.enabled) camera.clearViewOffset();
}
