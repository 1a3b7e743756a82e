import { clamp, smoothstep } from '../../engine/core/maths';
import { HOUSE, START } from '../../engine/world/landmarks';
import { distanceToPlayer, inside } from '../../farm/player';
import { cameraOverride, camGoal, viewShiftInPlay } from '../../shell/camera';
import { visita } from './state';

// A visit begins in front of the owner's house. There the camera is closer and lower, and the picture is moved down,
// so that the bars at the top don't hide the house.

/** Distance in metres from the visit's starting point at which the camera begins to come closer. */
const CLOSE_VIEW_RADIUS = 8;
/** Distance in metres over which the camera changes gradually. */
const BLEND_LENGTH = 6;
/** How much closer the camera is, as a share of its usual distance from the player. */
const CAMERA_APPROACH_SHARE = 0.2;
/** How much lower the camera is, in metres. */
const CAMERA_LOWERING = 0.7;
/** How far the picture is moved down, as a share of the window's height. */
const VIEW_SHIFT_DOWN = 0.19;

/**
 * Returns how much the camera changes for the view of the house, from 0 (far away) to 1 (in front of it). Always 0 on
 * the player's own farm, and if the house is turned so that its door doesn't face the camera.
 */
function nearnessToHouse(): number {
  if (!visita.on || HOUSE.quarterTurns || inside.place || cameraOverride.target) return 0;
  return smoothstep(clamp((CLOSE_VIEW_RADIUS - distanceToPlayer(START)) / BLEND_LENGTH, 0, 1));
}

camGoal.wrap((inner) => (cameraPosition, lookTarget) => {
  inner(cameraPosition, lookTarget);
  const nearness = nearnessToHouse();
  cameraPosition.lerp(lookTarget, CAMERA_APPROACH_SHARE * nearness);
  cameraPosition.y -= CAMERA_LOWERING * nearness;
});

viewShiftInPlay.wrap((inner) => () => {
  const shift = inner(); // during a conversation, the picture is already moved to keep both speakers in view
  const nearness = shift.right || shift.up ? 0 : nearnessToHouse();
  return nearness ? { right: 0, up: -VIEW_SHIFT_DOWN * nearness } : shift;
});
