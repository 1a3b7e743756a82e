import type { Vector3 } from 'three';
import { lerp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { player } from '../../farm/player';

/** The usual camera: metres above the player, behind them, and how far ahead of them it looks. */
const USUAL_CAMERA = { up: 12, back: 9.5, ahead: 0 };
/** The lowest camera, which shows the horizon. */
const LOWEST_CAMERA = { up: 6.4, back: 12.2, ahead: 4 };

/**
 * Sets the camera's position and target in an open place. `low` blends from the usual view (0) to one that shows the
 * horizon (1).
 */
export function placeCamera(at: Vector3, look: Vector3, zoom: number, low: number): void {
  const { x, z } = player.pos;
  const far = view.upright * zoom;
  const share = (part: keyof typeof USUAL_CAMERA) =>
    lerp(USUAL_CAMERA[part], LOWEST_CAMERA[part], low);
  at.set(x, share('up') * far, z + share('back') * far);
  look.set(x, 1 + low, z - share('ahead'));
}
