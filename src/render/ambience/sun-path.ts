import { clamp, lerp } from '../../engine/core/maths';
import { SUN_OFF } from '../../engine/core/stage';
import { eveningAndNightAt } from '../../farm/lighting';

/** Moves the sun by day and the moon by night. Returns how far night has come, 0 to 1. */
export function ambSol(h: number): number {
  const f = clamp(((h >= 29 ? 6 : h) - 6) / 14, 0, 1);
  const high = Math.sin(Math.PI * f);
  const moon = -16 + 32 * clamp((h - 20) / 10, 0, 1);
  const n = eveningAndNightAt(h).night;
  SUN_OFF.x = lerp(24 - 48 * f, moon, n);
  SUN_OFF.y = lerp(14 + 20 * high, 28, n);
  // always a little behind the camera, so that the surfaces it sees are lit
  SUN_OFF.z = lerp(12 + 6 * (1 - high), 12, n);
  return n;
}
