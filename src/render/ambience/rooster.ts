import { game } from '../../engine/core/game';
import { tone } from '../../engine/sound/audio';
import { buildings } from '../../farm/buildings';
import { hourNow, isNight } from '../../farm/clock';
import { calmMode } from '../../farm/night';

/** The notes of a crow: start in seconds, first and last frequency in Hz, length in seconds, volume. */
const CROW_NOTES = [
  [0, 560, 820, 0.16, 0.045],
  [0.2, 700, 560, 0.09, 0.045],
  [0.34, 640, 900, 0.2, 0.045],
  [0.6, 960, 540, 0.55, 0.05],
  [0.62, 1120, 1080, 0.5, 0.018],
] as const;

/** Last day on which it was time for the rooster to crow, even if there was none to be heard. */
let lastCrowDay = 0;

/** Plays the crow of a rooster once every morning, if there is a chicken coop. */
export function rooster(): void {
  const hour = hourNow();
  if (game.day === lastCrowDay || isNight() || hour < 6.05 || hour >= 7.5) return;
  lastCrowDay = game.day;
  if (calmMode() || !buildings.some((building) => building.type === 'galinheiro')) return;
  for (const [delay, startFrequency, endFrequency, duration, volume] of CROW_NOTES) {
    tone(startFrequency, duration, 'sawtooth', volume, endFrequency, delay);
  }
}
