import * as v from 'valibot';
import { roundTo2Decimals } from '../../engine/core/maths';
import { finiteNumber, orDefault, text } from '../../engine/core/schemas';
import { nowSeconds, runLater } from '../../engine/core/timers';
import { FLOAT_STYLES } from '../../engine/effects/floaters';
import { showNews, showNewsAt, showNewsBanner } from '../../farm/news';
import { createRateLimit, net, netRelay, onRelay } from '../net';
import { guestAction } from './acting';

// Shows news of the farm to all players. Events only happen on the host's device, which then informs the guests.

/** When the host's last banner arrived, in seconds since the page was opened. */
const hostNews = { lastBannerTime: Number.NEGATIVE_INFINITY };

/** True if the host has sent a banner in the last 5 seconds. Then this device needn't announce the new day itself. */
export const hasRecentHostBanner = () => nowSeconds() - hostNews.lastBannerTime < 5;

/** Rate limit for news that one guest's actions cause. */
const canCauseNews = createRateLimit(2, 20);

/**
 * Extends a function that shows a text, so that the host also sends the text to all guests. While the host carries out
 * a guest's action, all texts go to that guest alone. So a text for everybody waits until the action is done.
 */
const shareWithGuests =
  <A extends unknown[]>(send: (...messageArguments: A) => void) =>
  (inner: (...messageArguments: A) => void) =>
  (...messageArguments: A): void => {
    if (guestAction.guest) {
      if (canCauseNews(guestAction.guest.id))
        runLater(0, () => shareWithGuests(send)(inner)(...messageArguments));
      return;
    }
    inner(...messageArguments);
    if (net.role === 'host' && net.peers.size) send(...messageArguments);
  };

const truncate = (message: string) => message.slice(0, 200);

showNews.wrap(shareWithGuests((message) => void netRelay({ k: 'nova', t: truncate(message) })));
showNewsBanner.wrap(
  shareWithGuests(
    (title, subtitle) => void netRelay({ k: 'titulo', t: truncate(title), s: truncate(subtitle) }),
  ),
);
showNewsAt.wrap(
  shareWithGuests(({ x, y, z }, message, style = '') => {
    const at = { x: roundTo2Decimals(x), y: roundTo2Decimals(y), z: roundTo2Decimals(z) };
    netRelay({ k: 'grito', ...at, t: truncate(message), c: style });
  }),
);

const newsTextSchema = text(200);
onRelay('nova', 'host', { t: newsTextSchema }, ({ t: message }) => showNews(message));
onRelay(
  'titulo',
  'host',
  { t: newsTextSchema, s: orDefault(newsTextSchema, '') },
  ({ t: title, s: subtitle }) => {
    hostNews.lastBannerTime = nowSeconds();
    showNewsBanner(title, subtitle);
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
  ({ t: message, c: style, ...at }) => showNewsAt(at, message, style),
);
