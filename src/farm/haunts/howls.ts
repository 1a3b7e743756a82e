import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { isNight } from '../clock';
import { at } from '../hearing';
import { toPlayer } from '../player';
import { beastVoice } from './defeat';
import { alive, slimes } from './haunt';

/** Distance in metres beyond which a haunt can howl from afar. Nearer ones have their own sounds. */
const FAR = 28;
/** Distance at which such a howl can still be heard, in metres. */
const HEARD = 60;

/** `t`: seconds until the next howl. */
const next = { t: 6 };

/** Plays the howl of a distant haunt from time to time. */
export function farHowls(dt: number): void {
  if (game.state !== 'playing' || !isNight()) return;
  next.t -= dt;
  if (next.t > 0) return;
  next.t = 14 + 12 * Math.random();
  const far = slimes.filter((s) => alive(s) && toPlayer(s.pos) > FAR);
  const s = far[Math.floor(Math.random() * far.length)];
  const out = s && at(s.pos.x, s.pos.z, HEARD, audio.amb);
  if (out) beastVoice(s.K, out);
}
