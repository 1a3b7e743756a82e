import { clamp, lerp } from '../../engine/core/maths';
import { SUN_OFF } from '../../engine/core/stage';
import { eveningAndNightAt } from '../../farm/lighting';

/**
 * Moves the light to the position of the sun or the moon. `hour` counts on after midnight: 29 is 5 in the morning.
 * Returns how far night has come, from 0 to 1.
 */
export function ambSol(hour: number): number {
  const dayShare = clamp(((hour >= 29 ? 6 : hour) - 6) / 14, 0, 1);
  const sunHeight = Math.sin(Math.PI * dayShare);
  const moonX = -16 + 32 * clamp((hour - 20) / 10, 0, 1);
  const night = eveningAndNightAt(hour).night;
  SUN_OFF.x = lerp(24 - 48 * dayShare, moonX, night);
  SUN_OFF.y = lerp(14 + 20 * sunHeight, 28, night);
  // always a little behind the camera, so that the surfaces it sees are lit
  SUN_OFF.z = lerp(12 + 6 * (1 - sunHeight), 12, night);
  return night;
}
