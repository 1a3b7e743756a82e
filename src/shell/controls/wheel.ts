import { game } from '../../engine/core/game';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { isBarTool, SLOTS, selectTool, slotOf } from '../hotbar';

/** How far a trackpad scrolls for one step along the hotbar, in pixels; a wheel's click is more. */
const STEP = 60;
/** The least, in pixels, and the longest rest, in ms, by which a slow wheel's clicks are told. */
const CLICK = 4;
const REST = 200;
const rolled = { by: 0, at: 0 };

/** Which way the wheel has gone a step, or 0. */
function wheelStep({ deltaX, deltaY, shiftKey, ctrlKey, timeStamp }: WheelEvent): number {
  const by = shiftKey ? deltaX + deltaY : deltaY; // who runs holds the key that turns its way
  if (!by || ctrlKey) return 0; // two fingers that pinch mean the page
  const begins = timeStamp - rolled.at > REST || by * rolled.by < 0;
  rolled.at = timeStamp;
  rolled.by = begins ? by : rolled.by + by;
  if (Math.abs(rolled.by) < (begins ? CLICK : STEP)) return 0;
  rolled.by = 0;
  return Math.sign(by);
}

/** The wheel goes along the hotbar, past empty places and food, unless the hands hold a building. */
export function turnWheel(e: WheelEvent): void {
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
