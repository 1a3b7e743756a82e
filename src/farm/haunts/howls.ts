import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { isNight } from '../clock';
import { at } from '../hearing';
import { toPlayer } from '../player';
import { beastVoice } from './defeat';
import { alive, slimes } from './haunt';

/** Nearer ones speak for themselves; farther ones aren't heard. */
const FAR = 28;
const HEARD = 60;

const next = { t: 6 };

/** Now and then one hears from the woods that the farmer isn't alone. */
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
