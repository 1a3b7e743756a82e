import * as v from 'valibot';
import { clamp } from '../../engine/core/maths';
import { real } from '../../engine/core/outside';
import { onShow, view } from '../../engine/core/page';
import { missaoBox, trilha } from '../../places/story/sign';
import { touch } from '../../shell/controls/touch';
import { remembered } from '../../shell/device';

// Where the tracker lies. By itself it is below the farmer's plate: on a computer as a column that ends
// above the small map; on a phone as a row between the plate and the thumbs, up to the small map.
// Dragged by its head, it lies wherever the player wants it.

/** Pixels between the tracker and what lies beside it. */
const GAP = 8;
/** Height of its row on a phone, for a title, a task of two lines and its goal; and where the backpack's button lies right below. */
const ROW = 78;
const LOW_ROW = 62;
/** So near to its own place, in pixels, it falls back into it. */
const HOME = 26;
/** So far, in pixels, a press is still none; for so many ms after a drag a click is part of it. */
const TAP = 10;
const CALM = 400;

/** The upper left corner that the player chose, in shares of the window. */
const chosen = remembered(
  'trv-rastro-pos',
  v.nullable(v.object({ x: real(0, 1), y: real(0, 1) })),
  null,
);

const put = {
  pos: chosen.read(),
  /** when the last drag ended, in ms */
  dropped: Number.NEGATIVE_INFINITY,
};

/** Each selector by itself leads the page straight to an id; a list of them would have it look at every element. */
const boxesOf = (...selectors: string[]) =>
  selectors
    .flatMap((one) => [...document.querySelectorAll(one)])
    .filter(onShow)
    .map((e) => e.getBoundingClientRect())
    .filter(({ width }) => width > 0);

/** What hangs below the plate. */
const BELOW = ['#hpWrap', '#buffBar', '#h2Turma .tm-plate', '#h2Turma .tm-notice', '#netBox'];
/** What it must not reach. */
const ENDS = ['#miniMap', '#hotbar', '#taskTip', '#hudButtons'];

interface Room {
  left: number;
  top: number;
  /** as far as it may reach */
  right: number;
  bottom: number;
}

/** The place that is free for it. */
function rtAuto(): Room {
  const { W, H } = view;
  const [plate] = boxesOf('#hudTop .hud-left');
  const left = plate?.left ?? 14;
  const under = (plate?.bottom ?? 64) + GAP;
  const below = boxesOf(...BELOW).filter((b) => b.left < W / 2);
  if (touch.on) {
    const row = below.filter((b) => b.bottom > under && b.top < under + ROW);
    const from = Math.max(left, ...row.map((b) => b.right + GAP));
    const ends = boxesOf(...ENDS).filter(
      (b) => b.left > from && b.bottom > under && b.top < under + ROW,
    );
    const right = Math.min(W - GAP, ...ends.map((b) => b.left - GAP));
    // what hangs there may push the sign as far as where a boss's bar or a message stands: it steps below
    const over = boxesOf('#saysTop > *').filter((b) => b.left < from + missaoBox.offsetWidth);
    const top = Math.max(under, ...over.map((b) => b.bottom + GAP));
    const [bag] = boxesOf('#bagHud').filter((b) => b.right > from);
    const bottom = Math.max(top + LOW_ROW, Math.min(top + ROW, (bag?.top ?? H) - GAP));
    return { left: from, top, right, bottom };
  }
  const top = Math.max(under, ...below.map((b) => b.bottom + GAP));
  const width = trilha.offsetWidth;
  const ends = boxesOf(...ENDS).filter((b) => b.left < left + width && b.top > top);
  return { left, top, right: W / 2, bottom: Math.min(H - GAP, ...ends.map((b) => b.top - GAP)) };
}

const px = (element: HTMLElement, sizes: Record<string, number>) => {
  for (const [name, n] of Object.entries(sizes)) {
    const size = `${Math.round(n)}px`;
    // what is written has to be laid out again, even when it is the same
    if (element.style.getPropertyValue(name) !== size) element.style.setProperty(name, size);
  }
};

/** Lays the tracker where it belongs now. */
export function rtPoe(box: HTMLElement): void {
  const room = rtAuto();
  const { offsetWidth, offsetHeight } = missaoBox;
  px(trilha, { left: room.left, top: room.top });
  const { pos } = put;
  box.classList.toggle('livre', pos !== null);
  if (!pos) {
    box.style.left = box.style.top = '';
    const w = room.right - room.left;
    const h = room.bottom - room.top;
    // the sign of an offer needs its room too
    const sign = (size: number) => (size ? size + GAP : 0);
    px(box, {
      '--room-w': touch.on ? w - sign(offsetWidth) : w,
      '--room-h': touch.on ? h : h - sign(offsetHeight),
    });
    return;
  }
  const { W, H } = view;
  px(box, { '--room-w': 0.62 * W, '--room-h': 0.62 * H });
  const width = box.offsetWidth;
  const height = box.offsetHeight;
  px(box, {
    left: clamp(pos.x * W, 4, Math.max(4, W - width - 4)),
    top: clamp(pos.y * H, 4, Math.max(4, H - height - 5)),
  });
}

/** A click that belongs to the end of a drag. */
export const rtSolto = () => performance.now() - put.dropped < CALM;

/** The player may drag the tracker by this part of it. */
export function rtArrasta(box: HTMLElement, head: HTMLElement): void {
  let press: { id: number; x: number; y: number; dx: number; dy: number; far: boolean } | null =
    null;

  head.addEventListener('pointerdown', (e) => {
    if (!e.isPrimary || e.button) return;
    const { left, top } = box.getBoundingClientRect();
    const { clientX: x, clientY: y } = e;
    press = { id: e.pointerId, x, y, dx: x - left, dy: y - top, far: false };
  });
  head.addEventListener('pointermove', (e) => {
    if (press?.id !== e.pointerId) return;
    const { clientX: x, clientY: y } = e;
    if (!press.far && Math.hypot(x - press.x, y - press.y) < TAP) return;
    if (!press.far) head.setPointerCapture(e.pointerId);
    press.far = true;
    box.classList.add('solto');
    const { W, H } = view;
    put.pos = { x: clamp((x - press.dx) / W, 0, 1), y: clamp((y - press.dy) / H, 0, 1) };
    rtPoe(box);
  });
  const drop = (e: PointerEvent) => {
    if (press?.id !== e.pointerId) return;
    const { far } = press;
    press = null;
    if (!far) return;
    put.dropped = performance.now();
    box.classList.remove('solto');
    const { left, top } = box.getBoundingClientRect();
    const home = rtAuto();
    const back = Math.hypot(left - home.left, top - home.top) < HOME;
    put.pos = back ? null : { x: left / view.W, y: top / view.H };
    if (put.pos) chosen.keep(put.pos);
    else chosen.forget();
    rtPoe(box);
  };
  head.addEventListener('pointerup', drop);
  head.addEventListener('pointercancel', drop);
}
