import { clamp, smoothstep } from '../../engine/core/maths';
import { isChoosingPlace } from '../../farm/building/arrange';
import { hauntPositions } from '../../farm/night';
import { distanceToPlayer, inside, player } from '../../farm/player';
import { cameraOverride, camGoal, currentZoom } from '../../shell/camera';
import { placeCamera } from '../scenery/view';
import { vizWorld } from './neighbours';

// Near a neighbour the camera moves down, to show the front of the homestead and the woods behind it.

/** How far the camera moves down near a neighbour. 0 is the usual view, 1 a low one that shows the horizon. */
const MAX_LOWERING = 0.38;
/** Distance in metres from a neighbour within which the camera is fully lowered. */
const NEIGHBOUR_NEAR_DISTANCE = 9;
/** Distance in metres from a neighbour beyond which the camera isn't lowered. */
const NEIGHBOUR_FAR_DISTANCE = 17;
/** Distance in metres within which an enemy keeps the camera up, so that the player sees the fight. */
const HAUNT_NEAR_DISTANCE = 16;
/** Distance in metres beyond which an enemy has no effect on the camera. */
const HAUNT_FAR_DISTANCE = 26;

/** Returns 1 within `nearDistance`, 0 beyond `farDistance`, and a smooth value between them. */
const closeness = (distance: number, nearDistance: number, farDistance: number) =>
  smoothstep(clamp((farDistance - distance) / (farDistance - nearDistance), 0, 1));

/** Returns how far the camera may move down at the player's position, 0 to `MAX_LOWERING`. */
function cameraLowering(): number {
  let lowering = 0;
  for (const { neighbour } of vizWorld) {
    if (neighbour.build) continue; // this neighbour has no homestead that the camera could show
    const sideDistance = Math.abs(player.pos.x - neighbour.x);
    // 1 if the player is right behind the house, 0 if not. There the camera stays up: a low one would only show a wall.
    const behindHouse =
      clamp((neighbour.z - 2 - player.pos.z) / 4, 0, 1) * closeness(sideDistance, 4, 8);
    lowering = Math.max(
      lowering,
      closeness(distanceToPlayer(neighbour), NEIGHBOUR_NEAR_DISTANCE, NEIGHBOUR_FAR_DISTANCE) *
        (1 - behindHouse),
    );
  }
  if (!lowering) return 0;
  for (const hauntPos of hauntPositions())
    lowering *= 1 - closeness(distanceToPlayer(hauntPos), HAUNT_NEAR_DISTANCE, HAUNT_FAR_DISTANCE);
  return MAX_LOWERING * lowering;
}

camGoal.wrap((inner) => (cameraPos, lookTarget) => {
  const canMoveDown = !(inside.place || cameraOverride.target || isChoosingPlace());
  const lowering = canMoveDown ? cameraLowering() : 0;
  if (!lowering) {
    inner(cameraPos, lookTarget);
    return;
  }
  placeCamera(cameraPos, lookTarget, currentZoom().distanceFactor, lowering);
  // If the camera aimed further ahead, half the farm would be in view, which is slow to draw.
  lookTarget.z = player.pos.z;
});
