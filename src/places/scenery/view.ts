import type { Vector3 } from 'three';
import { lerp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { player } from '../../farm/player';

/** The usual camera: metres above the player, behind the player, and from the player to the point that it looks at. */
const USUAL_CAMERA = { up: 12, back: 9.5, ahead: 0 };
/** The lowest camera, which shows the horizon. */
const LOWEST_CAMERA = { up: 6.4, back: 12.2, ahead: 4 };

/**
 * Sets the camera's position and target in a place under the open sky. `cameraLowness`: 0 is the usual
 * view, 1 is a lower one that shows the horizon, and above 1 the camera is lower still.
 */
export function placeCamera(
  position: Vector3,
  target: Vector3,
  zoom: number,
  cameraLowness: number,
): void {
  const { x, z } = player.pos;
  const distance = view.portraitFactor * zoom;
  const blendDistance = (key: keyof typeof USUAL_CAMERA) =>
    lerp(USUAL_CAMERA[key], LOWEST_CAMERA[key], cameraLowness);
  position.set(x, blendDistance('up') * distance, z + blendDistance('back') * distance);
  const targetDistanceFactor = Math.min(zoom, 1); // further ahead, the toolbar would cover the player
  target.set(
    x,
    1 + cameraLowness * targetDistanceFactor,
    z - blendDistance('ahead') * targetDistanceFactor,
  );
}
