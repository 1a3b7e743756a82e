import * as v from 'valibot';
import { nowSeconds, runLater } from '../../engine/core/later';
import { round2 } from '../../engine/core/maths';
import { finiteNumber, orDefault, text } from '../../engine/core/outside';
import { FLOAT_STYLES } from '../../engine/effects/floaters';
import { news, newsOver, newsTitle } from '../../farm/news';
import { createRateLimit, net, netRelay, onRelay } from '../net';
import { acting } from './acting';

// Shows news of the farm to all players. Events only happen on the host's device, which then informs the guests.

const received = { title: Number.NEGATIVE_INFINITY };

/** True if a title from the host has appeared in the last 5 seconds; it says more than this device could. */
export const hasHostTitle = () => nowSeconds() - received.title < 5;

/** Rate limit for news that one guest's actions cause. */
const canCauseNews = createRateLimit(2, 20);

/**
 * Extends a function that shows a text, so that the host also sends the text to all guests. A text caused by a guest's
 * action waits until the action is done: before, it would be recorded as an effect for that guest alone.
 */
const shareWithGuests =
  <A extends unknown[]>(send: (...said: A) => void) =>
  (inner: (...said: A) => void) =>
  (...said: A): void => {
    if (acting.who) {
      if (canCauseNews(acting.who.id)) runLater(0, () => shareWithGuests(send)(inner)(...said));
      return;
    }
    inner(...said);
    if (net.mode === 'host' && net.peers.size) send(...said);
  };

const truncate = (line: string) => line.slice(0, 200);

news.wrap(shareWithGuests((line) => void netRelay({ k: 'nova', t: truncate(line) })));
newsTitle.wrap(
  shareWithGuests((t, s) => void netRelay({ k: 'titulo', t: truncate(t), s: truncate(s) })),
);
newsOver.wrap(
  shareWithGuests(({ x, y, z }, line, style = '') => {
    const at = { x: round2(x), y: round2(y), z: round2(z) };
    netRelay({ k: 'grito', ...at, t: truncate(line), c: style });
  }),
);

const line = text(200);
onRelay('nova', 'host', { t: line }, ({ t }) => net.mode === 'guest' && news(t));
onRelay('titulo', 'host', { t: line, s: orDefault(line, '') }, ({ t, s }) => {
  if (net.mode !== 'guest') return;
  received.title = nowSeconds();
  newsTitle(t, s);
});
onRelay(
  'grito',
  'host',
  {
    x: finiteNumber(),
    y: finiteNumber(),
    z: finiteNumber(),
    t: line,
    c: orDefault(v.picklist(FLOAT_STYLES), ''),
  },
  ({ t, c, ...at }) => net.mode === 'guest' && newsOver(at, t, c),
);
