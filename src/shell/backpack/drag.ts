import { iconImage } from '../../engine/icons/icons';
import { capturePointer } from '../controls/fingers';
import { hotbar } from '../hotbar';
import { bagOrder } from './order';

/** A slot of the backpack or of the hotbar. */
export interface SlotPosition {
  bar: boolean;
  i: number;
}

interface DragRules {
  /** the slot was pressed and released without dragging */
  tap(place: SlotPosition): void;
  /** an item was dropped on a slot; null: on the grid between the slots */
  drop(from: SlotPosition, to: SlotPosition | null): void;
  /** after every drag, wherever the item was dropped */
  done(): void;
}

/** Time in ms for which a finger must rest on an item to pick it up. */
const LONG_PRESS_TIME = 250;
/** Distance in pixels from which an earlier movement of the finger scrolls instead. */
const SCROLL_DISTANCE = 10;

interface Drag {
  from: SlotPosition;
  k: string;
  id: number;
  x: number;
  y: number;
  finger: boolean;
  /** the item can be dragged: with a mouse at once, with a finger after a long press */
  armed: boolean;
  timer: number;
  /** the item's picture, which follows the pointer as soon as it moves */
  ghost: HTMLElement | null;
  over: Element | null;
}

const SLOT_SELECTOR = '[data-slot], [data-bar]';

function slotPosition(element: Element | null): SlotPosition | null {
  const { slot, bar } = (element instanceof HTMLElement && element.dataset) || {};
  if (bar !== undefined) return { bar: true, i: Number(bar) };
  return slot === undefined ? null : { bar: false, i: Number(slot) };
}

/** Lets the player drag items between the slots in an area. */
export function enableDragging(area: HTMLElement, rules: DragRules): void {
  let drag: Drag | null = null;

  const end = () => {
    if (!drag) return;
    clearTimeout(drag.timer);
    drag.ghost?.remove();
    drag.over?.classList.remove('drop');
    area.querySelector('.lifted')?.classList.remove('lifted');
    drag = null;
  };

  const lift = (cell: Element, id: number) => {
    if (!drag) return;
    drag.armed = true;
    capturePointer(area, id);
    if (drag.finger && drag.k) {
      cell.classList.add('lifted');
      navigator.vibrate?.(12);
    }
  };

  area.addEventListener('pointerdown', (e) => {
    end();
    const cell = e.target instanceof Element ? e.target.closest(SLOT_SELECTOR) : null;
    const from = slotPosition(cell);
    const item = from && (from.bar ? hotbar[from.i] : bagOrder[from.i]);
    if (!cell || !from || e.button !== 0) return;
    const finger = e.pointerType !== 'mouse';
    drag = {
      from,
      k: item || '',
      id: e.pointerId,
      x: e.clientX,
      y: e.clientY,
      finger,
      armed: false,
      timer: 0,
      ghost: null,
      over: null,
    };
    if (finger) {
      drag.timer = window.setTimeout(() => lift(cell, e.pointerId), LONG_PRESS_TIME);
    } else {
      e.preventDefault();
      lift(cell, e.pointerId);
    }
  });

  area.addEventListener('pointermove', (e) => {
    if (drag?.id !== e.pointerId) return;
    const distance = Math.hypot(e.clientX - drag.x, e.clientY - drag.y);
    if (!drag.armed) {
      if (distance > SCROLL_DISTANCE) end();
      return;
    }
    if (!drag.k || (!drag.ghost && distance <= (drag.finger ? 4 : 6))) return;
    drag.ghost ??= createGhost(drag.k);
    drag.ghost.style.transform = `translate(${e.clientX - 32}px, ${e.clientY - 32}px)`;

    const under = document.elementFromPoint(e.clientX, e.clientY)?.closest(SLOT_SELECTOR) ?? null;
    const to = slotPosition(under);
    const over = to && (to.bar !== drag.from.bar || to.i !== drag.from.i) ? under : null;
    if (over === drag.over) return;
    drag.over?.classList.remove('drop');
    over?.classList.add('drop');
    drag.over = over;
  });

  area.addEventListener('pointerup', (e) => {
    if (drag?.id !== e.pointerId) return;
    const { from, ghost } = drag;
    const under = document.elementFromPoint(e.clientX, e.clientY);
    end();
    if (!ghost) {
      rules.tap(from);
      return;
    }
    const to = slotPosition(under?.closest(SLOT_SELECTOR) ?? null);
    if (to || under?.closest('#bagGrid')) rules.drop(from, to);
    rules.done();
  });

  area.addEventListener('pointercancel', end);
  // keeps the browser's menu from opening on a long press
  area.addEventListener('contextmenu', (e) => e.preventDefault());
  // keeps the page from scrolling while an item is dragged
  area.addEventListener('touchmove', (e) => drag?.armed && e.preventDefault(), { passive: false });
}

/** Creates the picture of an item that follows the pointer. */
function createGhost(item: string): HTMLElement {
  const ghost = iconImage(item, 'ico ghost');
  document.body.append(ghost);
  return ghost;
}
