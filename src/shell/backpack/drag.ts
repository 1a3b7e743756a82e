import { iconImage } from '../../engine/icons/icons';
import { capturePointer } from '../controls/fingers';
import { hotbar } from '../hotbar';
import { bagOrder } from './slots';

/** A slot of the backpack or of the hotbar. */
export interface SlotPosition {
  isOnHotbar: boolean;
  index: number;
}

interface DragHandlers {
  /** the slot was pressed and released without dragging */
  handlePress(position: SlotPosition): void;
  /** an item was dropped on a slot; null: on the grid between the slots */
  handleDrop(from: SlotPosition, to: SlotPosition | null): void;
  /** after every drag, wherever the item was dropped */
  handleDragEnd(): void;
}

/** Time in ms for which a finger must rest on an item to pick it up. */
const LONG_PRESS_TIME = 250;
/** Distance in pixels that a finger may move during a long press. If it moves farther, the page scrolls instead. */
const LONG_PRESS_TOLERANCE = 10;

interface Drag {
  from: SlotPosition;
  item: string;
  pointerId: number;
  startX: number;
  startY: number;
  isFinger: boolean;
  /** true once the item follows the pointer: with a mouse at once, with a finger after a long press */
  isItemPickedUp: boolean;
  longPressTimer: number;
  /** the item's picture, which follows the pointer as soon as it moves */
  draggedPicture: HTMLElement | null;
  hoveredSlot: Element | null;
}

const SLOT_SELECTOR = '[data-slot], [data-bar]';

function slotPositionOf(element: Element | null): SlotPosition | null {
  const { slot, bar } = (element instanceof HTMLElement && element.dataset) || {};
  if (bar !== undefined) return { isOnHotbar: true, index: Number(bar) };
  return slot === undefined ? null : { isOnHotbar: false, index: Number(slot) };
}

/** Lets the player drag items between the slots in `container`. */
export function enableDragging(container: HTMLElement, handlers: DragHandlers): void {
  let drag: Drag | null = null;

  const endDrag = () => {
    if (!drag) return;
    clearTimeout(drag.longPressTimer);
    drag.draggedPicture?.remove();
    drag.hoveredSlot?.classList.remove('drop');
    container.querySelector('.lifted')?.classList.remove('lifted');
    drag = null;
  };

  const pickUp = (slotElement: Element, pointerId: number) => {
    if (!drag) return;
    drag.isItemPickedUp = true;
    capturePointer(container, pointerId);
    if (drag.isFinger && drag.item) {
      slotElement.classList.add('lifted');
      navigator.vibrate?.(12);
    }
  };

  container.addEventListener('pointerdown', (e) => {
    endDrag();
    const slotElement = e.target instanceof Element ? e.target.closest(SLOT_SELECTOR) : null;
    const from = slotPositionOf(slotElement);
    const item = from && (from.isOnHotbar ? hotbar[from.index] : bagOrder[from.index]);
    if (!slotElement || !from || e.button !== 0) return;
    const isFinger = e.pointerType !== 'mouse';
    drag = {
      from,
      item: item || '',
      pointerId: e.pointerId,
      startX: e.clientX,
      startY: e.clientY,
      isFinger,
      isItemPickedUp: false,
      longPressTimer: 0,
      draggedPicture: null,
      hoveredSlot: null,
    };
    if (isFinger) {
      drag.longPressTimer = window.setTimeout(
        () => pickUp(slotElement, e.pointerId),
        LONG_PRESS_TIME,
      );
    } else {
      e.preventDefault();
      pickUp(slotElement, e.pointerId);
    }
  });

  container.addEventListener('pointermove', (e) => {
    if (drag?.pointerId !== e.pointerId) return;
    const distance = Math.hypot(e.clientX - drag.startX, e.clientY - drag.startY);
    if (!drag.isItemPickedUp) {
      if (distance > LONG_PRESS_TOLERANCE) endDrag();
      return;
    }
    if (!drag.item || (!drag.draggedPicture && distance <= (drag.isFinger ? 4 : 6))) return;
    drag.draggedPicture ??= createDraggedPicture(drag.item);
    drag.draggedPicture.style.transform = `translate(${e.clientX - 32}px, ${e.clientY - 32}px)`;

    const elementBelow =
      document.elementFromPoint(e.clientX, e.clientY)?.closest(SLOT_SELECTOR) ?? null;
    const to = slotPositionOf(elementBelow);
    const hoveredSlot =
      to && (to.isOnHotbar !== drag.from.isOnHotbar || to.index !== drag.from.index)
        ? elementBelow
        : null;
    if (hoveredSlot === drag.hoveredSlot) return;
    drag.hoveredSlot?.classList.remove('drop');
    hoveredSlot?.classList.add('drop');
    drag.hoveredSlot = hoveredSlot;
  });

  container.addEventListener('pointerup', (e) => {
    if (drag?.pointerId !== e.pointerId) return;
    const { from, draggedPicture } = drag;
    const elementBelow = document.elementFromPoint(e.clientX, e.clientY);
    endDrag();
    if (!draggedPicture) {
      handlers.handlePress(from);
      return;
    }
    const to = slotPositionOf(elementBelow?.closest(SLOT_SELECTOR) ?? null);
    if (to || elementBelow?.closest('#bagGrid')) handlers.handleDrop(from, to);
    handlers.handleDragEnd();
  });

  container.addEventListener('pointercancel', endDrag);
  // keeps the browser's menu from opening on a long press
  container.addEventListener('contextmenu', (e) => e.preventDefault());
  // keeps the page from scrolling while an item is dragged
  container.addEventListener('touchmove', (e) => drag?.isItemPickedUp && e.preventDefault(), {
    passive: false,
  });
}

/** Creates the picture of an item that follows the pointer. */
function createDraggedPicture(item: string): HTMLElement {
  const picture = iconImage(item, 'ico ghost');
  document.body.append(picture);
  return picture;
}
