import * as v from 'valibot';
import { clamp } from '../../engine/core/maths';
import { finiteNumber } from '../../engine/core/outside';
import { isVisible, view } from '../../engine/core/page';
import { missaoBox, trilha } from '../../places/story/sign';
import { touch } from '../../shell/controls/touch';
import { storedValue } from '../../shell/device';

// Position of the tracker. By default it is below the player's status plate: on computers a column that ends above the
// minimap, on phones a row that ends before the minimap. The player can drag it anywhere by its head.

/** Pixels between the tracker and the elements beside it. */
const GAP = 8;
/** Height of the row on a phone, in pixels: a title, a task of two lines and its goal. */
const ROW_HEIGHT = 78;
/** Height of the row if the backpack's button is right below it, in pixels. */
const LOW_ROW_HEIGHT = 62;
/** Distance in pixels from the default position at which the dragged tracker snaps back. */
const SNAP_DISTANCE = 26;
/** Distance in pixels from which a press counts as a drag. */
const DRAG_THRESHOLD = 10;
/** Time in ms after a drag in which a click is ignored. */
const CLICK_PAUSE = 400;

/** Upper left corner that the player has chosen, as shares of the window's width and height. */
const savedPosition = storedValue(
  'trv-rastro-pos',
  v.nullable(v.object({ x: finiteNumber(0, 1), y: finiteNumber(0, 1) })),
  null,
);

const placement = {
  pos: savedPosition.read(),
  /** Time at which the last drag ended, in ms. */
  dropped: Number.NEGATIVE_INFINITY,
};

/** Queries each selector by itself: for a single id the browser has an index, for a list it checks every element. */
const boxesOf = (...selectors: string[]) =>
  selectors
    .flatMap((one) => [...document.querySelectorAll(one)])
    .filter(isVisible)
    .map((event) => event.getBoundingClientRect())
    .filter(({ width }) => width > 0);

/** Elements that can hang below the status plate. */
const PLATE_SELECTORS = [
  '#hpWrap',
  '#buffBar',
  '#h2Turma .tm-plate',
  '#h2Turma .tm-notice',
  '#netBox',
];
/** Elements that the tracker must not cover. */
const OBSTACLE_SELECTORS = ['#miniMap', '#hotbar', '#taskTip', '#hudButtons'];

interface FreeArea {
  left: number;
  top: number;
  /** Limits of the free area. */
  right: number;
  bottom: number;
}

/** Returns the free area at the default position. */
function rtAuto(): FreeArea {
  const { W, H } = view;
  const [plate] = boxesOf('#hudTop .hud-left');
  const left = plate?.left ?? 14;
  const under = (plate?.bottom ?? 64) + GAP;
  const below = boxesOf(...PLATE_SELECTORS).filter((b) => b.left < W / 2);
  if (touch.on) {
    const row = below.filter((b) => b.bottom > under && b.top < under + ROW_HEIGHT);
    const from = Math.max(left, ...row.map((b) => b.right + GAP));
    const ends = boxesOf(...OBSTACLE_SELECTORS).filter(
      (b) => b.left > from && b.bottom > under && b.top < under + ROW_HEIGHT,
    );
    const right = Math.min(W - GAP, ...ends.map((b) => b.left - GAP));
    // elements to the left can push the mission sign under a boss's bar or a message, so the row moves below those
    const over = boxesOf('#saysTop > *').filter((b) => b.left < from + missaoBox.offsetWidth);
    const top = Math.max(under, ...over.map((b) => b.bottom + GAP));
    const [bag] = boxesOf('#bagHud').filter((b) => b.right > from);
    const bottom = Math.max(
      top + LOW_ROW_HEIGHT,
      Math.min(top + ROW_HEIGHT, (bag?.top ?? H) - GAP),
    );
    return { left: from, top, right, bottom };
  }
  const top = Math.max(under, ...below.map((b) => b.bottom + GAP));
  const width = trilha.offsetWidth;
  const ends = boxesOf(...OBSTACLE_SELECTORS).filter((b) => b.left < left + width && b.top > top);
  return { left, top, right: W / 2, bottom: Math.min(H - GAP, ...ends.map((b) => b.top - GAP)) };
}

const setPixels = (element: HTMLElement, sizes: Record<string, number>) => {
  for (const [name, n] of Object.entries(sizes)) {
    const size = `${Math.round(n)}px`;
    // writing a style triggers a new layout, even if the value is the same
    if (element.style.getPropertyValue(name) !== size) element.style.setProperty(name, size);
  }
};

/** Moves the tracker to its position and sets its maximum size. */
export function rtPoe(box: HTMLElement): void {
  const room = rtAuto();
  const { offsetWidth, offsetHeight } = missaoBox;
  setPixels(trilha, { left: room.left, top: room.top });
  const { pos } = placement;
  box.classList.toggle('livre', pos !== null);
  if (!pos) {
    box.style.left = box.style.top = '';
    const w = room.right - room.left;
    const h = room.bottom - room.top;
    // leaves room for the mission sign, which shows offers
    const sign = (size: number) => (size ? size + GAP : 0);
    setPixels(box, {
      '--room-w': touch.on ? w - sign(offsetWidth) : w,
      '--room-h': touch.on ? h : h - sign(offsetHeight),
    });
    return;
  }
  const { W, H } = view;
  setPixels(box, { '--room-w': 0.62 * W, '--room-h': 0.62 * H });
  const width = box.offsetWidth;
  const height = box.offsetHeight;
  setPixels(box, {
    left: clamp(pos.x * W, 4, Math.max(4, W - width - 4)),
    top: clamp(pos.y * H, 4, Math.max(4, H - height - 5)),
  });
}

/** True if a click belongs to the end of a drag. */
export const isDragClick = () => performance.now() - placement.dropped < CLICK_PAUSE;

/** Makes the tracker draggable by this part of it. */
export function makeDraggable(box: HTMLElement, head: HTMLElement): void {
  let press: { id: number; x: number; y: number; dx: number; dy: number; far: boolean } | null =
    null;

  head.addEventListener('pointerdown', (event) => {
    if (!event.isPrimary || event.button) return;
    const { left, top } = box.getBoundingClientRect();
    const { clientX: x, clientY: y } = event;
    press = { id: event.pointerId, x, y, dx: x - left, dy: y - top, far: false };
  });
  head.addEventListener('pointermove', (event) => {
    if (press?.id !== event.pointerId) return;
    const { clientX: x, clientY: y } = event;
    if (!press.far && Math.hypot(x - press.x, y - press.y) < DRAG_THRESHOLD) return;
    if (!press.far) head.setPointerCapture(event.pointerId);
    press.far = true;
    box.classList.add('solto');
    const { W, H } = view;
    placement.pos = { x: clamp((x - press.dx) / W, 0, 1), y: clamp((y - press.dy) / H, 0, 1) };
    rtPoe(box);
  });
  const drop = (event: PointerEvent) => {
    if (press?.id !== event.pointerId) return;
    const { far } = press;
    press = null;
    if (!far) return;
    placement.dropped = performance.now();
    box.classList.remove('solto');
    const { left, top } = box.getBoundingClientRect();
    const home = rtAuto();
    const back = Math.hypot(left - home.left, top - home.top) < SNAP_DISTANCE;
    placement.pos = back ? null : { x: left / view.W, y: top / view.H };
    if (placement.pos) savedPosition.keep(placement.pos);
    else savedPosition.forget();
    rtPoe(box);
  };
  head.addEventListener('pointerup', drop);
  head.addEventListener('pointercancel', drop);
}
