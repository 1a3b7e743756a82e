import { nowSeconds } from '../../engine/core/timers';
import { HUD_LINES } from '../../shell/hud-buttons';
import { isPlayingOnline, net } from '../net';

// Detects dead connections. The browser itself would take a minute and a half to report one.

/** Seconds without a message after which the server is pinged. */
const PING_DELAY = 4;
/** Seconds without a message after which the player sees a warning. */
const WARNING_DELAY = 10;
/** Seconds without a message after which the connection counts as lost. */
const CONNECTION_TIMEOUT = 30;

/** Times in seconds since the page was opened. */
const lastHeard = {
  /** last message from the server */
  serverMessage: 0,
  /** last sign that the host is running the farm */
  hostMessage: 0,
  /** first ping that the server hasn't responded to; 0 if there is none */
  firstPing: 0,
};

/** Notes that a message has arrived. `isHostActive`: the message also shows that the host is running the farm. */
export function noteMessage(isHostActive: boolean): void {
  lastHeard.serverMessage = nowSeconds();
  lastHeard.firstPing = 0;
  if (isHostActive) lastHeard.hostMessage = lastHeard.serverMessage;
}

/**
 * Returns the seconds since the last message if a ping is unanswered, else 0. Without a ping, silence proves nothing:
 * a page that the browser had suspended has received nothing, either.
 */
export const secondsUnanswered = () =>
  lastHeard.firstPing ? nowSeconds() - lastHeard.serverMessage : 0;

/**
 * Checks every second whether the server still responds on a new connection. Calls `sendPing` to ping it, and
 * `endConnection` to give up. Returns a function that stops the checks.
 */
export function watchConnection(sendPing: () => void, endConnection: () => void): () => void {
  noteMessage(true);
  const timer = setInterval(() => {
    const now = nowSeconds();
    if (!lastHeard.firstPing && now - lastHeard.serverMessage > PING_DELAY) {
      lastHeard.serverMessage = now - PING_DELAY; // time during which the browser had suspended the page doesn't count
      lastHeard.firstPing = now;
    }
    if (lastHeard.firstPing) sendPing();
    if (secondsUnanswered() > CONNECTION_TIMEOUT && !net.isFarmDownloading) endConnection();
  }, 1000);
  return () => {
    clearInterval(timer);
    lastHeard.firstPing = 0;
  };
}

/**
 * Seconds without a message from the host after which the farm's clock stops on this device, too. Otherwise it would
 * jump back when the host responds again.
 */
const HOST_TIMEOUT = 5;
/** True if the host hasn't sent anything for `HOST_TIMEOUT` seconds. */
export const isHostSilent = () => nowSeconds() - lastHeard.hostMessage >= HOST_TIMEOUT;

HUD_LINES.push(() => {
  if (!isPlayingOnline()) return '';
  if (secondsUnanswered() > WARNING_DELAY) return 'O servidor não responde. Tentando de novo...';
  const silentHost = net.mode === 'guest' && net.peers.get(net.hostId);
  return silentHost && nowSeconds() - lastHeard.hostMessage > WARNING_DELAY
    ? `A fazenda está parada: ${silentHost.nick} não responde`
    : '';
});
