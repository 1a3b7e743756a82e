import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { MUNDO, mwCartao, mwDicaSome } from '../world/state';
import { clampToLimits, eye, groundAtPixel, lookAt } from './eye';
import { motion, requestFrame, startGlide, stopMotion } from './motion';
import { mapa } from './state';

/** Movement in pixels up to which a touch still counts as a tap. */
const TAP_TOLERANCE = 9;
/** Distance from a farm's middle within which a tap selects it, in metres. */
const TAP_RADIUS = 7.5;
/** The speed of a drag is measured over its last so many ms. */
const SPEED_WINDOW = 100;
/** Maximum time between the last movement and the release for the map to glide on, in ms. */
const MAX_RELEASE_DELAY = 110;

/** The current drag, with a finger or the mouse. */
let drag: {
  id: number;
  x: number;
  y: number;
  /** the ground point where the drag began */
  ground: Pos;
  on: Element;
  moved: boolean;
  path: { t: number; x: number; z: number }[];
} | null = null;

export function startDrag(e: PointerEvent): void {
  const { mapa: layer } = MUNDO;
  const on = e.target;
  if (drag || e.button || !mapa.casas || !(on instanceof Element) || !layer?.contains(on)) return;
  const ground = groundAtPixel(e.clientX, e.clientY);
  if (!ground) return;
  stopMotion();
  drag = { id: e.pointerId, x: e.clientX, y: e.clientY, ground, on, moved: false, path: [] };
  try {
    layer.setPointerCapture(e.pointerId);
  } catch {
    // dragging still works as long as the pointer stays over the map
  }
}

export function continueDrag(e: PointerEvent): void {
  if (e.pointerId !== drag?.id) return;
  if (!drag.moved) {
    if (Math.hypot(e.clientX - drag.x, e.clientY - drag.y) <= TAP_TOLERANCE) return;
    drag.moved = motion.held = true;
    MUNDO.mapa?.classList.add('held');
    mwDicaSome();
  }
  lookAt(eye.at);
  const under = groundAtPixel(e.clientX, e.clientY);
  if (!under) return;
  eye.at.x += drag.ground.x - under.x;
  eye.at.z += drag.ground.z - under.z;
  clampToLimits();
  const t = e.timeStamp;
  drag.path.push({ t, ...eye.at });
  while (drag.path.length > 2 && t - (drag.path[0]?.t ?? t) > SPEED_WINDOW) drag.path.shift();
  requestFrame();
}

export function endDrag(e: PointerEvent): void {
  if (e.pointerId !== drag?.id) return;
  const { moved, path, on } = drag;
  cancelDrag();
  if (!moved) {
    if (e.type === 'pointerup') openTappedFarm(e, on);
    return;
  }
  const first = path[0];
  const last = path.at(-1);
  if (!first || !last || first === last || e.timeStamp - last.t >= MAX_RELEASE_DELAY) return;
  const ms = Math.max(16, last.t - first.t);
  startGlide({ x: (last.x - first.x) / ms, z: (last.z - first.z) / ms });
}

export function cancelDrag(): void {
  drag = null;
  motion.held = false;
  MUNDO.mapa?.classList.remove('held');
}

/** Opens the card of the farm whose name plate or lot was tapped. */
function openTappedFarm(e: PointerEvent, on: Element) {
  const plaque = on.closest<HTMLElement>('[data-farm]')?.dataset.farm;
  const ground = groundAtPixel(e.clientX, e.clientY);
  const farm = plaque
    ? mapa.casas[Number(plaque)]
    : ground &&
      nearest(mapa.casas, ({ x, z }) => Math.hypot(x - ground.x, z + 1 - ground.z), TAP_RADIUS);
  if (farm) mwCartao(farm.g);
}
