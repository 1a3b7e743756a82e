import { game } from '../../engine/core/game';
import { tone } from '../../engine/sound/audio';
import { buildings } from '../../farm/buildings';
import { hourNow, isNight } from '../../farm/clock';
import { calmMode } from '../../farm/night';

/** The notes of a rooster's call: start in seconds, first and last frequency in Hz, length in seconds, volume. */
const ROOSTER_CALL = [
  [0, 560, 820, 0.16, 0.045],
  [0.2, 700, 560, 0.09, 0.045],
  [0.34, 640, 900, 0.2, 0.045],
  [0.6, 960, 540, 0.55, 0.05],
  [0.62, 1120, 1080, 0.5, 0.018],
] as const;

/** Last day on which the rooster's call was due, even if it wasn't played. */
let lastRoosterCallDay = 0;

/** Plays a rooster's call once every morning, if the farm has a henhouse. */
export function rooster(): void {
  const hour = hourNow();
  if (game.day === lastRoosterCallDay || isNight() || hour < 6.05 || hour >= 7.5) return;
  lastRoosterCallDay = game.day;
  if (calmMode() || !buildings.some((building) => building.type === 'galinheiro')) return;
  for (const [delay, startFrequency, endFrequency, duration, volume] of ROOSTER_CALL) {
    tone(startFrequency, duration, 'sawtooth', volume, endFrequency, delay);
  }
}
