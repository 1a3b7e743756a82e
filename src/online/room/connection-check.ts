import { nowSeconds } from '../../engine/core/timers';
import { HUD_LINES } from '../../shell/hud-buttons';
import { isPlayingOnline, net } from '../net';

// Detects dead connections. The browser itself would take a minute and a half to report one.

/** Seconds without a message after which the server is pinged. */
const PING_DELAY = 4;
/** Seconds without a message after which the player sees a warning. */
const SILENCE_WARNING_DELAY = 10;
/** Seconds without a message after which the connection counts as lost. */
const CONNECTION_TIMEOUT = 30;

/** Times of messages and pings, in seconds since the page was opened. */
const connectionTimes = {
  /** last message from the server */
  lastServerMessage: 0,
  /** last sign that the host is running the farm */
  lastHostMessage: 0,
  /** first ping that the server hasn't responded to; 0 if there is none */
  unansweredPing: 0,
};

/** Notes that a message has arrived. `isHostActive`: the message also shows that the host is running the farm. */
export function recordMessageTime(isHostActive: boolean): void {
  connectionTimes.lastServerMessage = nowSeconds();
  connectionTimes.unansweredPing = 0;
  if (isHostActive) connectionTimes.lastHostMessage = connectionTimes.lastServerMessage;
}

/**
 * Returns the seconds since the last message if a ping is unanswered, else 0. Without a ping, a long time since the
 * last message doesn't mean that the connection is dead: the browser may have suspended the page.
 */
export const secondsUnanswered = () =>
  connectionTimes.unansweredPing ? nowSeconds() - connectionTimes.lastServerMessage : 0;

/**
 * Starts to check every second whether the server still responds; called for each new connection. Calls `sendPing` to
 * ping the server, and `endConnection` to give up. Returns a function that stops the checks.
 */
export function watchConnection(sendPing: () => void, endConnection: () => void): () => void {
  recordMessageTime(true);
  const timer = setInterval(() => {
    const now = nowSeconds();
    if (!connectionTimes.unansweredPing && now - connectionTimes.lastServerMessage > PING_DELAY) {
      // the last message may be older only because the browser had suspended the page: don't count that time
      connectionTimes.lastServerMessage = now - PING_DELAY;
      connectionTimes.unansweredPing = now;
    }
    if (connectionTimes.unansweredPing) sendPing();
    if (secondsUnanswered() > CONNECTION_TIMEOUT && !net.isFarmDownloading) endConnection();
  }, 1000);
  return () => {
    clearInterval(timer);
    connectionTimes.unansweredPing = 0;
  };
}

/**
 * Seconds without a message from the host after which the farm's clock stops on this device, too. Otherwise it would
 * jump back when the host responds again.
 */
const HOST_TIMEOUT = 5;
/** True if the host hasn't sent anything for `HOST_TIMEOUT` seconds. */
export const isHostSilent = () => nowSeconds() - connectionTimes.lastHostMessage >= HOST_TIMEOUT;

HUD_LINES.push(() => {
  if (!isPlayingOnline()) return '';
  if (secondsUnanswered() > SILENCE_WARNING_DELAY)
    return 'O servidor não responde. Tentando de novo…';
  const host = net.role === 'guest' && net.peers.get(net.hostId);
  return host && nowSeconds() - connectionTimes.lastHostMessage > SILENCE_WARNING_DELAY
    ? `A fazenda está parada: ${host.nick} não responde`
    : '';
});
