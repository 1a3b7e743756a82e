import { clamp, smoothstep } from '../../engine/core/maths';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { hauntsOut } from '../../farm/night';
import { inside, player, toPlayer } from '../../farm/player';
import { camGoal, glance, zoom } from '../../shell/camera';
import { wideView } from '../scenery/view';
import { vizWorld } from './neighbours';

// Near a neighbour the camera comes down, so that his front and the woods behind it are seen.

/** How deep it comes, 0 to 1. */
const LOW = 0.38;
/** Metres from a place within which it is all the way down, and still as on the farm. */
const NEAR = 9;
const FAR = 17;
/** Metres from a haunt at which one needs the view from above, and at which it doesn't matter yet. */
const DANGER = 16;
const SAFE = 26;

/** 1 within `near` metres, 0 beyond `far`, gliding. */
const within = (d: number, near: number, far: number) =>
  smoothstep(clamp((far - d) / (far - near), 0, 1));

/** How deep the camera may stand where the farmer is, 0 to 1. */
export function lowHere(): number {
  let low = 0;
  for (const { v } of vizWorld) {
    if (v.build) continue;
    // behind the house it would look at its wall
    const beside = Math.abs(player.pos.x - v.x);
    const behind = clamp((v.z - 2 - player.pos.z) / 4, 0, 1) * within(beside, 4, 8);
    low = Math.max(low, within(toPlayer(v), NEAR, FAR) * (1 - behind));
  }
  if (!low) return 0;
  for (const at of hauntsOut()) low *= 1 - within(toPlayer(at), DANGER, SAFE);
  return LOW * low;
}

camGoal.wrap((inner) => (at, look) => {
  const free = !(inside.place || glance.at || placement.now || arrange.now);
  const low = free ? lowHere() : 0;
  if (!low) {
    inner(at, look);
    return;
  }
  wideView(at, look, zoom().k, low);
  look.z = player.pos.z; // not beyond him: half the farm would be in the picture, and be drawn
});
