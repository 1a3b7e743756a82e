import { clamp, smoothstep } from '../../engine/core/maths';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { hauntsOut } from '../../farm/night';
import { inside, player, toPlayer } from '../../farm/player';
import { camGoal, glance, zoom } from '../../shell/camera';
import { wideView } from '../scenery/view';
import { vizWorld } from './neighbours';

// Near a neighbour the camera moves down, to show the front of the homestead and the woods behind it.

/** Maximum share by which the camera moves down, 0 to 1. */
const LOW = 0.38;
/** Distance in metres from a neighbour within which the camera is at its lowest. */
const NEAR = 9;
/** Distance in metres from a neighbour beyond which the camera stays as on the farm. */
const FAR = 17;
/** Distance in metres from an enemy (a haunt) within which the camera stays up, to show the fight. */
const DANGER = 16;
/** Distance in metres beyond which enemies don't matter for the camera. */
const SAFE = 26;

/** Returns 1 within `near` metres, 0 beyond `far`, and a smooth value between them. */
const within = (d: number, near: number, far: number) =>
  smoothstep(clamp((far - d) / (far - near), 0, 1));

/** How far the camera may move down at the player's position, 0 to 1. */
export function lowHere(): number {
  let low = 0;
  for (const { v } of vizWorld) {
    if (v.build) continue;
    // behind the house the camera would show only its wall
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
  look.z = player.pos.z; // look at the player, not beyond: half the farm would be in view, and be drawn
});
