import { game } from '../../engine/core/game';
import { tone } from '../../engine/sound/audio';
import { buildings } from '../../farm/buildings';
import { hourNow, isNight } from '../../farm/clock';
import { calmMode } from '../../farm/night';

/** Seconds after it begins, Hz from and to, length in seconds, volume. */
const CROW = [
  [0, 560, 820, 0.16, 0.045],
  [0.2, 700, 560, 0.09, 0.045],
  [0.34, 640, 900, 0.2, 0.045],
  [0.6, 960, 540, 0.55, 0.05],
  [0.62, 1120, 1080, 0.5, 0.018],
] as const;

/** The day on which it last had its chance. */
let day = 0;

/** One rooster crows once a morning, if there are hens. */
export function rooster(): void {
  const h = hourNow();
  if (game.day === day || isNight() || h < 6.05 || h >= 7.5) return;
  day = game.day;
  if (calmMode() || !buildings.some((b) => b.type === 'galinheiro')) return;
  for (const [at, from, to, dur, vol] of CROW) {
    tone(from, dur, 'sawtooth', vol, to, at);
  }
}
