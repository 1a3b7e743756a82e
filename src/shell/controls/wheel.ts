import { game } from '../../engine/core/game';
import { isChoosingPlace } from '../../farm/building/arrange';
import { player } from '../../farm/player';
import { isBarTool, SLOTS, selectTool, slotOf } from '../hotbar';

/** Pixels to scroll on a trackpad for one step along the hotbar; a mouse wheel scrolls more with each click. */
const STEP_PIXELS = 60;
/** Pixels for the first step when scrolling begins: few, so that a single click of a slow wheel is enough. */
const FIRST_STEP_PIXELS = 4;
/** Milliseconds without scrolling after which a new scroll begins. */
const SCROLL_PAUSE = 200;
/** Pixels scrolled since the last step, and time of the last event. */
const scrollState = { pixels: 0, time: 0 };

/** Returns 1 or -1 if this event completes a step along the hotbar, otherwise 0. */
function wheelStep({ deltaX, deltaY, shiftKey, ctrlKey, timeStamp }: WheelEvent): number {
  // with Shift held, as for running, some browsers scroll sideways
  const eventPixels = shiftKey ? deltaX + deltaY : deltaY;
  if (!eventPixels || ctrlKey) return 0; // pinching on a trackpad zooms the page
  const isNewScroll =
    timeStamp - scrollState.time > SCROLL_PAUSE || eventPixels * scrollState.pixels < 0;
  scrollState.time = timeStamp;
  scrollState.pixels = isNewScroll ? eventPixels : scrollState.pixels + eventPixels;
  if (Math.abs(scrollState.pixels) < (isNewScroll ? FIRST_STEP_PIXELS : STEP_PIXELS)) return 0;
  scrollState.pixels = 0;
  return Math.sign(eventPixels);
}

/**
 * Selects the next or previous tool of the hotbar, skipping empty slots and food. Does nothing while the player places
 * or moves a building.
 */
export function selectToolByWheel(e: WheelEvent): void {
  if (isChoosingPlace()) return;
  const direction = game.state === 'playing' && wheelStep(e);
  if (!direction) return;
  const slotTotal = SLOTS.length;
  const currentSlot = Math.max(0, slotOf(player.tool));
  for (let step = 1; step <= slotTotal; step++) {
    const i = (currentSlot + direction * step + slotTotal * slotTotal) % slotTotal;
    if (!isBarTool(SLOTS[i]?.key ?? null)) continue;
    selectTool(i);
    return;
  }
}
