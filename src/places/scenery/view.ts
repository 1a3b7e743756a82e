import type { Vector3 } from 'three';
import { lerp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { player } from '../../farm/player';

/** The camera's height above the farmer, its way back from him, and how far before him it looks. */
const HIGH = { up: 12, back: 9.5, ahead: 0 };
const LOW = { up: 6.4, back: 12.2, ahead: 4 };

/**
 * Writes where the camera belongs in an open place: as on the farm, and the more `low` is, 0 to 1, the
 * deeper, until the horizon comes into the picture.
 */
export function wideView(at: Vector3, look: Vector3, k: number, low: number): void {
  const { x, z } = player.pos;
  const far = view.upright * k;
  const share = (part: keyof typeof HIGH) => lerp(HIGH[part], LOW[part], low);
  at.set(x, share('up') * far, z + share('back') * far);
  look.set(x, 1 + low, z - share('ahead'));
}
