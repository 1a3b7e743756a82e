import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { isNight } from '../clock';
import { at } from '../hearing';
import { distanceToPlayer } from '../player';
import { beastVoice } from './defeat';
import { isAlive, slimes } from './haunt';

/** Distance in metres beyond which a haunt can howl from afar. Nearer ones have their own sounds. */
const MIN_HOWL_DISTANCE = 28;
/** Distance at which such a howl can still be heard, in metres. */
const MAX_HOWL_DISTANCE = 60;

/** `t`: seconds until the next howl. */
const nextHowl = { t: 6 };

/** Plays the howl of a distant haunt from time to time. */
export function playFarHowls(dt: number): void {
  if (game.state !== 'playing' || !isNight()) return;
  nextHowl.t -= dt;
  if (nextHowl.t > 0) return;
  nextHowl.t = 14 + 12 * Math.random();
  const farHaunts = slimes.filter(
    (haunt) => isAlive(haunt) && distanceToPlayer(haunt.pos) > MIN_HOWL_DISTANCE,
  );
  const haunt = farHaunts[Math.floor(Math.random() * farHaunts.length)];
  const out = haunt && at(haunt.pos.x, haunt.pos.z, MAX_HOWL_DISTANCE, audio.amb);
  if (out) beastVoice(haunt.K, out);
}
