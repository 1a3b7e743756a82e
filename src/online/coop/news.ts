import * as v from 'valibot';
import { later, now } from '../../engine/core/later';
import { round2 } from '../../engine/core/maths';
import { or, real, text } from '../../engine/core/outside';
import { STYLES } from '../../engine/effects/floaters';
import { news, newsOver, newsTitle } from '../../farm/news';
import { net, netRelay, onRelay, pace } from '../net';
import { acting } from './acting';

// Shows news of the farm to all players. Events only happen on the host's device, which then informs the guests.

const told = { title: Number.NEGATIVE_INFINITY };

/** True if a title from the host has appeared in the last 5 seconds; it says more than this device could. */
export const hostSpoke = () => now() - told.title < 5;

/** Rate limit for news that one guest's actions cause. */
const made = pace(2, 20);

/**
 * Extends a function that shows a text, so that the host also sends the text to all guests. A text caused by a guest's
 * action waits until the action is done: before, it would be recorded as an effect for that guest alone.
 */
const shared =
  <A extends unknown[]>(send: (...said: A) => void) =>
  (inner: (...said: A) => void) =>
  (...said: A): void => {
    if (acting.who) {
      if (made(acting.who.id)) later(0, () => shared(send)(inner)(...said));
      return;
    }
    inner(...said);
    if (net.mode === 'host' && net.peers.size) send(...said);
  };

const cut = (line: string) => line.slice(0, 200);

news.wrap(shared((line) => void netRelay({ k: 'nova', t: cut(line) })));
newsTitle.wrap(shared((t, s) => void netRelay({ k: 'titulo', t: cut(t), s: cut(s) })));
newsOver.wrap(
  shared(({ x, y, z }, line, style = '') => {
    const at = { x: round2(x), y: round2(y), z: round2(z) };
    netRelay({ k: 'grito', ...at, t: cut(line), c: style });
  }),
);

const line = text(200);
onRelay('nova', 'host', { t: line }, ({ t }) => net.mode === 'guest' && news(t));
onRelay('titulo', 'host', { t: line, s: or(line, '') }, ({ t, s }) => {
  if (net.mode !== 'guest') return;
  told.title = now();
  newsTitle(t, s);
});
onRelay(
  'grito',
  'host',
  { x: real(), y: real(), z: real(), t: line, c: or(v.picklist(STYLES), '') },
  ({ t, c, ...at }) => net.mode === 'guest' && newsOver(at, t, c),
);
