import { clamp, smoothstep } from '../../engine/core/maths';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { hauntPositions } from '../../farm/night';
import { distanceToPlayer, inside, player } from '../../farm/player';
import { camGoal, currentZoom, glance } from '../../shell/camera';
import { placeCamera } from '../scenery/view';
import { vizWorld } from './neighbours';

// Near a neighbour the camera moves down, to show the front of the homestead and the woods behind it.

/** Maximum share by which the camera moves down, 0 to 1. */
const MAX_LOWERING = 0.38;
/** Distance in metres from a neighbour within which the camera is at its lowest. */
const LOWEST_DISTANCE = 9;
/** Distance in metres from a neighbour beyond which the camera stays as on the farm. */
const USUAL_DISTANCE = 17;
/** Distance in metres from an enemy (a haunt) within which the camera stays up, to show the fight. */
const HAUNT_NEAR_DISTANCE = 16;
/** Distance in metres beyond which enemies don't matter for the camera. */
const HAUNT_FAR_DISTANCE = 26;

/** Returns 1 within `near` metres, 0 beyond `far`, and a smooth value between them. */
const closeness = (d: number, near: number, far: number) =>
  smoothstep(clamp((far - d) / (far - near), 0, 1));

/** How far the camera may move down at the player's position, 0 to 1. */
export function cameraLowering(): number {
  let low = 0;
  for (const { v: neighbour } of vizWorld) {
    if (neighbour.build) continue;
    // behind the house the camera would show only its wall
    const beside = Math.abs(player.pos.x - neighbour.x);
    const behind = clamp((neighbour.z - 2 - player.pos.z) / 4, 0, 1) * closeness(beside, 4, 8);
    low = Math.max(
      low,
      closeness(distanceToPlayer(neighbour), LOWEST_DISTANCE, USUAL_DISTANCE) * (1 - behind),
    );
  }
  if (!low) return 0;
  for (const at of hauntPositions())
    low *= 1 - closeness(distanceToPlayer(at), HAUNT_NEAR_DISTANCE, HAUNT_FAR_DISTANCE);
  return MAX_LOWERING * low;
}

camGoal.wrap((inner) => (at, look) => {
  const free = !(inside.place || glance.at || placement.now || arrange.now);
  const low = free ? cameraLowering() : 0;
  if (!low) {
    inner(at, look);
    return;
  }
  placeCamera(at, look, currentZoom().k, low);
  look.z = player.pos.z; // look at the player, not beyond: half the farm would be in view, and be drawn
});
