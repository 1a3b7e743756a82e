import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { MUNDO, mwCartao, mwDicaSome } from '../world/state';
import { eye, groundAt, keepInside, lookAt } from './eye';
import { askFrame, flick, motion, stopMotion } from './motion';
import { mapa } from './state';

/** Movement in pixels up to which a touch still counts as a tap. */
const TREMBLE = 9;
/** Distance from a farm's middle within which a tap selects it, in metres. */
const LOT = 7.5;
/** The speed of a drag is measured over its last so many ms. */
const LATELY = 100;
/** Maximum time between the last movement and the release for the map to glide on, in ms. */
const AT_ONCE = 110;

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

export function press(e: PointerEvent): void {
  const { mapa: layer } = MUNDO;
  const on = e.target;
  if (drag || e.button || !mapa.casas || !(on instanceof Element) || !layer?.contains(on)) return;
  const ground = groundAt(e.clientX, e.clientY);
  if (!ground) return;
  stopMotion();
  drag = { id: e.pointerId, x: e.clientX, y: e.clientY, ground, on, moved: false, path: [] };
  try {
    layer.setPointerCapture(e.pointerId);
  } catch {
    // dragging still works as long as the pointer stays over the map
  }
}

export function move(e: PointerEvent): void {
  if (e.pointerId !== drag?.id) return;
  if (!drag.moved) {
    if (Math.hypot(e.clientX - drag.x, e.clientY - drag.y) <= TREMBLE) return;
    drag.moved = motion.held = true;
    MUNDO.mapa?.classList.add('held');
    mwDicaSome();
  }
  lookAt(eye.at);
  const under = groundAt(e.clientX, e.clientY);
  if (!under) return;
  eye.at.x += drag.ground.x - under.x;
  eye.at.z += drag.ground.z - under.z;
  keepInside();
  const t = e.timeStamp;
  drag.path.push({ t, ...eye.at });
  while (drag.path.length > 2 && t - (drag.path[0]?.t ?? t) > LATELY) drag.path.shift();
  askFrame();
}

export function release(e: PointerEvent): void {
  if (e.pointerId !== drag?.id) return;
  const { moved, path, on } = drag;
  letGo();
  if (!moved) {
    if (e.type === 'pointerup') tap(e, on);
    return;
  }
  const first = path[0];
  const last = path.at(-1);
  if (!first || !last || first === last || e.timeStamp - last.t >= AT_ONCE) return;
  const ms = Math.max(16, last.t - first.t);
  flick({ x: (last.x - first.x) / ms, z: (last.z - first.z) / ms });
}

export function letGo(): void {
  drag = null;
  motion.held = false;
  MUNDO.mapa?.classList.remove('held');
}

/** Opens the card of the farm whose name plate or lot was tapped. */
function tap(e: PointerEvent, on: Element) {
  const plaque = on.closest<HTMLElement>('[data-farm]')?.dataset.farm;
  const ground = groundAt(e.clientX, e.clientY);
  const farm = plaque
    ? mapa.casas[Number(plaque)]
    : ground && nearest(mapa.casas, ({ x, z }) => Math.hypot(x - ground.x, z + 1 - ground.z), LOT);
  if (farm) mwCartao(farm.g);
}
