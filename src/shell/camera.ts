import { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { damp } from '../engine/core/maths';
import { $, view } from '../engine/core/page';
import { camera } from '../engine/core/stage';
import { quake } from '../engine/effects/shake';
import { toast } from '../farm/page';
import { inside, player } from '../farm/player';
import { saveSettings, settings } from './settings';

/** How far the camera stands off, in the order in which the key goes round. */
export const ZOOMS = [
  { k: 1, name: 'normal' },
  { k: 1.55, name: 'longe' },
  { k: 0.62, name: 'perto' },
] as const;

/** The distance chosen now. */
export const zoom = () => ZOOMS[settings.zoom];

/** Where the camera is and what it looks at, on its way to its goal. */
const at = new Vector3(0, 12, 22);
const look = new Vector3(0, 0, -1);
const goalAt = new Vector3();
const goalLook = new Vector3();

const menu = {
  /** angle of the slow walk around the farm */
  turn: 0,
  /** how far the picture stands aside for the start screen, as a share of the window's width */
  shift: 0,
};

/** Writes where the camera belongs now, and where it should look. */
export function camGoal(pos: Vector3, lookAt: Vector3): void {
  const { x, z } = player.pos;
  if (inside.place?.camera) {
    inside.place.camera(pos, lookAt, zoom().k);
    return;
  }
  const far = view.upright * zoom().k;
  pos.set(x, 12 * far, z + 9.5 * far);
  lookAt.set(x, 1, z);
}

/** Puts the camera where it belongs at once: after a door, a load, a visit. */
export const snapCamera = () => camGoal(at, look);

export function cycleZoom(): void {
  settings.zoom = ((settings.zoom + 1) % ZOOMS.length) as 0 | 1 | 2;
  saveSettings();
  toast(`Câmera: ${zoom().name}`);
}

export function updateCamera(dt: number): void {
  standAside(dt);
  if (game.state === 'menu' && !inside.indoors) {
    if (!view.reduceMotion) menu.turn += 0.06 * dt;
    goalAt.set(19.5 * Math.sin(menu.turn), 10.5, 19.5 * Math.cos(menu.turn));
    goalLook.set(0, 0.4, -1);
    at.lerp(goalAt, damp(2, dt));
    look.lerp(goalLook, damp(4, dt));
  } else {
    camGoal(goalAt, goalLook);
    at.lerp(goalAt, damp(5, dt));
    look.lerp(goalLook, damp(8, dt));
  }
  camera.position.copy(at);
  if (quake.amount > 0) {
    const far = quake.amount ** 2 * 0.5;
    camera.position.x += (Math.random() - 0.5) * far;
    camera.position.y += (Math.random() - 0.5) * far;
    quake.amount = Math.max(0, quake.amount - 2.5 * dt);
  }
  camera.lookAt(look);
  camera.updateMatrixWorld(); // pointing is worked out before the picture is drawn
}

/** Beside the start screen's column the house and the farmer stand in the free space. */
function standAside(dt: number) {
  const column =
    game.state === 'menu' && view.W > 640 && !$('menu')?.classList.contains('centered');
  const wanted = column ? 0.16 : 0;
  if (!wanted && !menu.shift) return;
  menu.shift += (wanted - menu.shift) * damp(3, dt);
  if (!wanted && menu.shift < 0.002) {
    menu.shift = 0;
    camera.clearViewOffset();
  } else camera.setViewOffset(view.W, view.H, -menu.shift * view.W, 0, view.W, view.H);
}
