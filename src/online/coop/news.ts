import * as v from 'valibot';
import { round2 } from '../../engine/core/maths';
import { finiteNumber, orDefault, text } from '../../engine/core/schemas';
import { nowSeconds, runLater } from '../../engine/core/timers';
import { FLOAT_STYLES } from '../../engine/effects/floaters';
import { news, newsOver, newsTitle } from '../../farm/news';
import { createRateLimit, net, netRelay, onRelay } from '../net';
import { acting } from './acting';

// Shows news of the farm to all players. Events only happen on the host's device, which then informs the guests.

/** When the host's last title arrived, in seconds since the page was opened. */
const hostTitles = { lastTitleTime: Number.NEGATIVE_INFINITY };

/** True if the host has sent a title in the last 5 seconds. This device then shows none of its own, which says less. */
export const hasHostTitle = () => nowSeconds() - hostTitles.lastTitleTime < 5;

/** Rate limit for news that one guest's actions cause. */
const canCauseNews = createRateLimit(2, 20);

/**
 * Extends a function that shows a text, so that the host also sends the text to all guests. A text caused by a guest's
 * action waits until the action is done: before, it would be recorded as an effect for that guest alone.
 */
const shareWithGuests =
  <A extends unknown[]>(send: (...messageArguments: A) => void) =>
  (inner: (...messageArguments: A) => void) =>
  (...messageArguments: A): void => {
    if (acting.guest) {
      if (canCauseNews(acting.guest.id))
        runLater(0, () => shareWithGuests(send)(inner)(...messageArguments));
      return;
    }
    inner(...messageArguments);
    if (net.mode === 'host' && net.peers.size) send(...messageArguments);
  };

const truncate = (message: string) => message.slice(0, 200);

news.wrap(shareWithGuests((message) => void netRelay({ k: 'nova', t: truncate(message) })));
newsTitle.wrap(
  shareWithGuests(
    (title, subtitle) => void netRelay({ k: 'titulo', t: truncate(title), s: truncate(subtitle) }),
  ),
);
newsOver.wrap(
  shareWithGuests(({ x, y, z }, message, style = '') => {
    const at = { x: round2(x), y: round2(y), z: round2(z) };
    netRelay({ k: 'grito', ...at, t: truncate(message), c: style });
  }),
);

const newsTextSchema = text(200);
onRelay(
  'nova',
  'host',
  { t: newsTextSchema },
  ({ t: message }) => net.mode === 'guest' && news(message),
);
onRelay(
  'titulo',
  'host',
  { t: newsTextSchema, s: orDefault(newsTextSchema, '') },
  ({ t: title, s: subtitle }) => {
    if (net.mode !== 'guest') return;
    hostTitles.lastTitleTime = nowSeconds();
    newsTitle(title, subtitle);
  },
);
onRelay(
  'grito',
  'host',
  {
    x: finiteNumber(),
    y: finiteNumber(),
    z: finiteNumber(),
    t: newsTextSchema,
    c: orDefault(v.picklist(FLOAT_STYLES), ''),
  },
  ({ t: message, c: style, ...at }) => net.mode === 'guest' && newsOver(at, message, style),
);
