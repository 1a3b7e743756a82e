import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { isNight } from '../clock';
import { distanceToPlayer } from '../player';
import { soundOutputAt } from '../spatial-sound';
import { beastVoice } from './defeat';
import { isAlive, slimes } from './haunt';

/** Minimum distance in metres from which a haunt (night creature) howls. Nearer ones make their usual sounds. */
const MIN_HOWL_DISTANCE = 28;
/** Maximum distance at which a howl can be heard, in metres. */
const MAX_HOWL_DISTANCE = 60;

/** Counts down the seconds until the next howl. */
const howlTimer = { delay: 6 };

/** Plays the howl of a distant haunt from time to time. */
export function playDistantHowls(dt: number): void {
  if (game.state !== 'playing' || !isNight()) return;
  howlTimer.delay -= dt;
  if (howlTimer.delay > 0) return;
  howlTimer.delay = 14 + 12 * Math.random();
  const distantHaunts = slimes.filter(
    (haunt) => isAlive(haunt) && distanceToPlayer(haunt.pos) > MIN_HOWL_DISTANCE,
  );
  const haunt = distantHaunts[Math.floor(Math.random() * distantHaunts.length)];
  const output = haunt && soundOutputAt(haunt.pos.x, haunt.pos.z, MAX_HOWL_DISTANCE, audio.amb);
  if (output) beastVoice(haunt.def, output);
}
