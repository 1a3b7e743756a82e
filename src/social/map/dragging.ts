import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { MUNDO, mwCartao, mwDicaSome } from '../world/state';
import { clampToLimits, groundAtPixel, mapCamera, pointCameraAt } from './camera';
import { mapMotion, requestFrame, startGlide, stopMotion } from './motion';
import { mapa } from './state';

/** Movement in pixels up to which a touch still counts as a tap. */
const MAX_TAP_MOVEMENT = 9;
/** Distance from a farm's middle within which a tap selects it, in metres. */
const TAP_RADIUS = 7.5;
/** Duration of the last part of a drag over which its speed is measured, in ms. */
const SPEED_MEASURING_TIME = 100;
/** Maximum time between the last movement and the release, in ms; after a longer pause the map doesn't glide on. */
const MAX_RELEASE_DELAY = 110;

/** The current drag, with a finger or the mouse. */
let drag: {
  id: number;
  startX: number;
  startY: number;
  /** the ground point where the drag began */
  startGroundPoint: Pos;
  /** the element on which the pointer was pressed, such as a name plate */
  element: Element;
  hasMoved: boolean;
  /** where the camera looked in the last moments, to measure how fast the map is being dragged */
  recentCameraTargets: { time: number; x: number; z: number }[];
} | null = null;

export function startDrag(e: PointerEvent): void {
  const { mapLayer } = MUNDO;
  const pressedElement = e.target;
  if (
    drag ||
    e.button ||
    !mapa.farms ||
    !(pressedElement instanceof Element) ||
    !mapLayer?.contains(pressedElement)
  )
    return;
  const groundPoint = groundAtPixel(e.clientX, e.clientY);
  if (!groundPoint) return;
  stopMotion();
  drag = {
    id: e.pointerId,
    startX: e.clientX,
    startY: e.clientY,
    startGroundPoint: groundPoint,
    element: pressedElement,
    hasMoved: false,
    recentCameraTargets: [],
  };
  try {
    mapLayer.setPointerCapture(e.pointerId);
  } catch {
    // if the browser can't capture the pointer, dragging works only while the pointer is over the map
  }
}

export function continueDrag(e: PointerEvent): void {
  if (e.pointerId !== drag?.id) return;
  if (!drag.hasMoved) {
    if (Math.hypot(e.clientX - drag.startX, e.clientY - drag.startY) <= MAX_TAP_MOVEMENT) return;
    drag.hasMoved = mapMotion.isDragged = true;
    MUNDO.mapLayer?.classList.add('held');
    mwDicaSome();
  }
  pointCameraAt(mapCamera.target);
  const groundUnderPointer = groundAtPixel(e.clientX, e.clientY);
  if (!groundUnderPointer) return;
  mapCamera.target.x += drag.startGroundPoint.x - groundUnderPointer.x;
  mapCamera.target.z += drag.startGroundPoint.z - groundUnderPointer.z;
  clampToLimits();
  const time = e.timeStamp;
  drag.recentCameraTargets.push({ time, ...mapCamera.target });
  while (
    drag.recentCameraTargets.length > 2 &&
    time - (drag.recentCameraTargets[0]?.time ?? time) > SPEED_MEASURING_TIME
  )
    drag.recentCameraTargets.shift();
  requestFrame();
}

export function endDrag(e: PointerEvent): void {
  if (e.pointerId !== drag?.id) return;
  const { hasMoved, recentCameraTargets: path, element: pressedElement } = drag;
  cancelDrag();
  if (!hasMoved) {
    if (e.type === 'pointerup') openTappedFarm(e, pressedElement);
    return;
  }
  const firstPoint = path[0];
  const lastPoint = path.at(-1);
  if (
    !firstPoint ||
    !lastPoint ||
    firstPoint === lastPoint ||
    e.timeStamp - lastPoint.time >= MAX_RELEASE_DELAY
  )
    return;
  const duration = Math.max(16, lastPoint.time - firstPoint.time);
  startGlide({
    x: (lastPoint.x - firstPoint.x) / duration,
    z: (lastPoint.z - firstPoint.z) / duration,
  });
}

export function cancelDrag(): void {
  drag = null;
  mapMotion.isDragged = false;
  MUNDO.mapLayer?.classList.remove('held');
}

/** Opens the card of the farm whose name plate or lot was tapped. */
function openTappedFarm(e: PointerEvent, pressedElement: Element) {
  const farmIndex = pressedElement.closest<HTMLElement>('[data-farm]')?.dataset.farm;
  const groundPoint = groundAtPixel(e.clientX, e.clientY);
  const farm = farmIndex
    ? mapa.farms[Number(farmIndex)]
    : groundPoint &&
      nearest(
        mapa.farms,
        ({ x, z }) => Math.hypot(x - groundPoint.x, z + 1 - groundPoint.z),
        TAP_RADIUS,
      );
  if (farm) mwCartao(farm.owner);
}
