import { game } from '../../engine/core/game';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { isBarTool, SLOTS, selectTool, slotOf } from '../hotbar';

/** Pixels to scroll on a trackpad for one step along the hotbar; a click of a mouse wheel is more. */
const STEP_PIXELS = 60;
/** Pixels that already count as a step when scrolling begins, so that single clicks of a slow wheel work. */
const FIRST_STEP_PIXELS = 4;
/** Milliseconds without scrolling after which a new scroll begins. */
const SCROLL_PAUSE = 200;
/** Pixels scrolled since the last step, and time of the last event. */
const scrolled = { by: 0, at: 0 };

/** Returns the direction of a finished step, 1 or -1, or 0 if there is none. */
function wheelStep({ deltaX, deltaY, shiftKey, ctrlKey, timeStamp }: WheelEvent): number {
  const by = shiftKey ? deltaX + deltaY : deltaY; // with Shift held, as for running, some browsers scroll sideways
  if (!by || ctrlKey) return 0; // pinching on a trackpad zooms the page
  const begins = timeStamp - scrolled.at > SCROLL_PAUSE || by * scrolled.by < 0;
  scrolled.at = timeStamp;
  scrolled.by = begins ? by : scrolled.by + by;
  if (Math.abs(scrolled.by) < (begins ? FIRST_STEP_PIXELS : STEP_PIXELS)) return 0;
  scrolled.by = 0;
  return Math.sign(by);
}

/**
 * Selects the next or previous tool of the hotbar, skipping empty slots and food. Does nothing while the player places
 * or moves a building.
 */
export function selectToolByWheel(e: WheelEvent): void {
  if (placement.now || arrange.now) return;
  const way = game.state === 'playing' && wheelStep(e);
  if (!way) return;
  const n = SLOTS.length;
  const from = Math.max(0, slotOf(player.tool));
  for (let step = 1; step <= n; step++) {
    const i = (from + way * step + n * n) % n;
    if (!isBarTool(SLOTS[i]?.key ?? null)) continue;
    selectTool(i);
    return;
  }
}
