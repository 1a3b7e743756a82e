import { clamp, smoothstep } from '../../engine/core/maths';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { hauntPositions } from '../../farm/night';
import { distanceToPlayer, inside, player } from '../../farm/player';
import { cameraOverride, camGoal, currentZoom } from '../../shell/camera';
import { placeCamera } from '../scenery/view';
import { vizWorld } from './neighbours';

// Near a neighbour the camera moves down, to show the front of the homestead and the woods behind it.

/** How far the camera moves down near a neighbour: 0 not at all, 1 to the lowest view. */
const MAX_LOWERING = 0.38;
/** Distance in metres from a neighbour within which the camera is at its lowest. */
const LOWEST_DISTANCE = 9;
/** Distance in metres from a neighbour beyond which the camera stays as on the farm. */
const USUAL_DISTANCE = 17;
/** Distance in metres from an enemy (a haunt) within which the camera stays up, to show the fight. */
const HAUNT_NEAR_DISTANCE = 16;
/** Distance in metres beyond which enemies don't matter for the camera. */
const HAUNT_FAR_DISTANCE = 26;

/** Returns 1 within `nearDistance`, 0 beyond `farDistance`, and a smooth value between them. */
const closeness = (distance: number, nearDistance: number, farDistance: number) =>
  smoothstep(clamp((farDistance - distance) / (farDistance - nearDistance), 0, 1));

/** Returns how far the camera may move down at the player's position, 0 to 1. */
export function cameraLowering(): number {
  let lowering = 0;
  for (const { neighbour } of vizWorld) {
    if (neighbour.build) continue; // has no homestead to show
    // behind the house the camera would show only its wall
    const sideDistance = Math.abs(player.pos.x - neighbour.x);
    const behindShare =
      clamp((neighbour.z - 2 - player.pos.z) / 4, 0, 1) * closeness(sideDistance, 4, 8);
    lowering = Math.max(
      lowering,
      closeness(distanceToPlayer(neighbour), LOWEST_DISTANCE, USUAL_DISTANCE) * (1 - behindShare),
    );
  }
  if (!lowering) return 0;
  for (const hauntPos of hauntPositions())
    lowering *= 1 - closeness(distanceToPlayer(hauntPos), HAUNT_NEAR_DISTANCE, HAUNT_FAR_DISTANCE);
  return MAX_LOWERING * lowering;
}

camGoal.wrap((inner) => (cameraPos, lookTarget) => {
  const canMoveDown = !(
    inside.place ||
    cameraOverride.target ||
    placement.current ||
    arrange.current
  );
  const lowering = canMoveDown ? cameraLowering() : 0;
  if (!lowering) {
    inner(cameraPos, lookTarget);
    return;
  }
  placeCamera(cameraPos, lookTarget, currentZoom().distanceFactor, lowering);
  lookTarget.z = player.pos.z; // aims at the player: further ahead, half the farm would be visible, and slow to draw
});
