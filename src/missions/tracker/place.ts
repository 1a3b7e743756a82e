import * as v from 'valibot';
import { clamp } from '../../engine/core/maths';
import { isVisible, view } from '../../engine/core/page';
import { finiteNumber } from '../../engine/core/schemas';
import { missaoBox, missionColumn } from '../../places/story/mission-box';
import { capturePointer } from '../../shell/controls/fingers';
import { touch } from '../../shell/controls/touch';
import { storedValue } from '../../shell/device';

// Position of the mission tracker on the screen. By default it is below the player's status plate: on computers a
// column that ends above the minimap, on phones a row that ends before the minimap. The player can drag it anywhere by
// its header.

/** Pixels between the tracker and the elements beside it. */
const ELEMENT_GAP = 8;
/** Height of the row of cards on a phone, in pixels: room for a title, a task of two lines and its goal. */
const PHONE_TRACKER_HEIGHT = 78;
/** Height of that row if the backpack's button is right below it, in pixels. */
const MIN_PHONE_TRACKER_HEIGHT = 62;
/** Distance in pixels from the default position at which the dragged tracker snaps back. */
const SNAP_DISTANCE = 26;
/** Distance in pixels from which a press counts as a drag. */
const DRAG_THRESHOLD = 10;
/** Time in ms after a drag in which a click is ignored. */
const CLICK_BLOCK_TIME = 400;

/** Upper left corner that the player has chosen, as shares of the window's width and height. */
const savedPosition = storedValue(
  'trv-rastro-pos',
  v.nullable(v.object({ x: finiteNumber(0, 1), y: finiteNumber(0, 1) })),
  null,
);

const trackerPlacement = {
  /** Upper left corner that the player has chosen; null for the default position. */
  pos: savedPosition.read(),
  /** Time at which the last drag ended, in ms. */
  lastDragEndTime: Number.NEGATIVE_INFINITY,
};

/** Rectangles of the visible elements. Queries the selectors one by one: the browser finds a single id faster. */
const visibleRectsOf = (...selectors: string[]) =>
  selectors
    .flatMap((selector) => [...document.querySelectorAll(selector)])
    .filter(isVisible)
    .map((element) => element.getBoundingClientRect())
    .filter(({ width }) => width > 0);

/** Elements that can appear below the player's status plate. The tracker's default position leaves room for them. */
const BELOW_STATUS_PLATE_SELECTORS = [
  '#hpWrap',
  '#buffBar',
  '#h2Turma .tm-plate',
  '#h2Turma .tm-notice',
  '#netBox',
];
/** Elements that the tracker must not cover. */
const OBSTACLE_SELECTORS = ['#mmBtn', '#mmWay', '#hotbar', '#taskTip', '#hudButtons'];

/** An area of the window without other elements, in pixels. */
interface FreeArea {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Returns the free area for the tracker at its default position. */
function rtAuto(): FreeArea {
  const { width: screenWidth, height: screenHeight } = view;
  const [plate] = visibleRectsOf('#hudTop .hud-left');
  const left = plate?.left ?? 14;
  const plateBottom = (plate?.bottom ?? 64) + ELEMENT_GAP;
  const boxesBelowPlate = visibleRectsOf(...BELOW_STATUS_PLATE_SELECTORS).filter(
    (box) => box.left < screenWidth / 2,
  );
  if (touch.on) {
    const rowBoxes = boxesBelowPlate.filter(
      (box) => box.bottom > plateBottom && box.top < plateBottom + PHONE_TRACKER_HEIGHT,
    );
    const rowLeft = Math.max(left, ...rowBoxes.map((box) => box.right + ELEMENT_GAP));
    const obstacles = visibleRectsOf(...OBSTACLE_SELECTORS).filter(
      (box) =>
        box.left > rowLeft &&
        box.bottom > plateBottom &&
        box.top < plateBottom + MIN_PHONE_TRACKER_HEIGHT,
    );
    const right = Math.min(
      screenWidth - ELEMENT_GAP,
      ...obstacles.map((box) => box.left - ELEMENT_GAP),
    );
    // moves the row below a boss's bar or a message that would cover the mission sign
    const upperMessages = visibleRectsOf('#saysTop > *').filter(
      (box) => box.left < rowLeft + missaoBox.offsetWidth,
    );
    const top = Math.max(plateBottom, ...upperMessages.map((box) => box.bottom + ELEMENT_GAP));
    const [bagBox] = visibleRectsOf('#bagHud').filter((box) => box.right > rowLeft);
    const bottom = Math.max(
      top + MIN_PHONE_TRACKER_HEIGHT,
      Math.min(top + PHONE_TRACKER_HEIGHT, (bagBox?.top ?? screenHeight) - ELEMENT_GAP),
    );
    return { left: rowLeft, top, right, bottom };
  }
  const top = Math.max(plateBottom, ...boxesBelowPlate.map((box) => box.bottom + ELEMENT_GAP));
  const width = missionColumn.offsetWidth;
  const obstacles = visibleRectsOf(...OBSTACLE_SELECTORS).filter(
    (box) => box.left < left + width && box.top > top,
  );
  return {
    left,
    top,
    right: screenWidth / 2,
    bottom: Math.min(screenHeight - ELEMENT_GAP, ...obstacles.map((box) => box.top - ELEMENT_GAP)),
  };
}

const setPixelStyles = (element: HTMLElement, pixelsByProperty: Record<string, number>) => {
  for (const [name, pixels] of Object.entries(pixelsByProperty)) {
    const size = `${Math.round(pixels)}px`;
    // writing a style triggers a new layout, even if the value is the same
    if (element.style.getPropertyValue(name) !== size) element.style.setProperty(name, size);
  }
};

/** Moves the mission tracker to where the player has dragged it, or else to its usual place, and limits its size. */
export function rtPoe(trackerBox: HTMLElement): void {
  const freeArea = rtAuto();
  const { offsetWidth, offsetHeight } = missaoBox;
  setPixelStyles(missionColumn, { left: freeArea.left, top: freeArea.top });
  const { pos } = trackerPlacement;
  trackerBox.classList.toggle('livre', pos !== null);
  if (!pos) {
    trackerBox.style.left = trackerBox.style.top = '';
    const areaWidth = freeArea.right - freeArea.left;
    const areaHeight = freeArea.bottom - freeArea.top;
    // leaves room for the mission sign, which shows offers
    const signSpace = (size: number) => (size ? size + ELEMENT_GAP : 0);
    setPixelStyles(trackerBox, {
      '--room-w': touch.on ? areaWidth - signSpace(offsetWidth) : areaWidth,
      '--room-h': touch.on ? areaHeight : areaHeight - signSpace(offsetHeight),
    });
    return;
  }
  const { width: screenWidth, height: screenHeight } = view;
  setPixelStyles(trackerBox, { '--room-w': 0.62 * screenWidth, '--room-h': 0.62 * screenHeight });
  const width = trackerBox.offsetWidth;
  const height = trackerBox.offsetHeight;
  setPixelStyles(trackerBox, {
    left: clamp(pos.x * screenWidth, 4, Math.max(4, screenWidth - width - 4)),
    top: clamp(pos.y * screenHeight, 4, Math.max(4, screenHeight - height - 5)),
  });
}

/** True if the browser sends a click only because a drag has just ended. */
export const isDragClick = () =>
  performance.now() - trackerPlacement.lastDragEndTime < CLICK_BLOCK_TIME;

/** Lets the player drag the tracker (`box`) by its `header`. */
export function makeTrackerDraggable(box: HTMLElement, header: HTMLElement): void {
  let drag: {
    pointerId: number;
    startX: number;
    startY: number;
    offsetX: number;
    offsetY: number;
    hasMoved: boolean;
  } | null = null;

  header.addEventListener('pointerdown', (event) => {
    if (!event.isPrimary || event.button) return;
    const { left, top } = box.getBoundingClientRect();
    const { clientX: x, clientY: y } = event;
    drag = {
      pointerId: event.pointerId,
      startX: x,
      startY: y,
      offsetX: x - left,
      offsetY: y - top,
      hasMoved: false,
    };
    capturePointer(header, event.pointerId); // at once: a fast mouse leaves the small header before its first move
  });
  header.addEventListener('pointermove', (event) => {
    if (drag?.pointerId !== event.pointerId) return;
    const { clientX: x, clientY: y } = event;
    if (!drag.hasMoved && Math.hypot(x - drag.startX, y - drag.startY) < DRAG_THRESHOLD) return;
    drag.hasMoved = true;
    box.classList.add('solto');
    const { width: screenWidth, height: screenHeight } = view;
    trackerPlacement.pos = {
      x: clamp((x - drag.offsetX) / screenWidth, 0, 1),
      y: clamp((y - drag.offsetY) / screenHeight, 0, 1),
    };
    rtPoe(box);
  });
  const drop = (event: PointerEvent) => {
    if (drag?.pointerId !== event.pointerId) return;
    const { hasMoved } = drag;
    drag = null;
    if (!hasMoved) return;
    trackerPlacement.lastDragEndTime = performance.now();
    box.classList.remove('solto');
    const { left, top } = box.getBoundingClientRect();
    const defaultArea = rtAuto();
    const isNearDefault =
      Math.hypot(left - defaultArea.left, top - defaultArea.top) < SNAP_DISTANCE;
    trackerPlacement.pos = isNearDefault ? null : { x: left / view.width, y: top / view.height };
    if (trackerPlacement.pos) savedPosition.write(trackerPlacement.pos);
    else savedPosition.remove();
    rtPoe(box);
  };
  header.addEventListener('pointerup', drop);
  header.addEventListener('pointercancel', drop);
}
