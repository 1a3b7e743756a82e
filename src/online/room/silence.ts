import { now } from '../../engine/core/later';
import { HUD_LINES } from '../../shell/hud-buttons';
import { net, playing } from '../net';

// A line can die without a word: the browser would wait a minute and a half before it says so.

/** Seconds without a frame after which the server is asked for one. */
const ASKS = 4;
/** Seconds without a frame after which the player is told, and after which the line counts as cut. */
const TELLS = 10;
const ENDS = 30;

const heard = {
  /** when something last came from the server, and from the device that runs the farm */
  server: 0,
  host: 0,
  /** when the server was asked, since something came; 0: not yet */
  asked: 0,
};

/** Something has come; it may show that the farm goes on, too. */
export function lineHeard(farm: boolean): void {
  heard.server = now();
  heard.asked = 0;
  if (farm) heard.host = heard.server;
}

/** A page that slept has heard nothing either: only an unanswered question tells of a dead line. */
export const silence = () => (heard.asked ? now() - heard.server : 0);

/** Looks after a line that has just opened; returns what ends that. */
export function watchLine(ask: () => void, cut: () => void): () => void {
  lineHeard(true);
  const timer = setInterval(() => {
    const at = now();
    if (!heard.asked && at - heard.server > ASKS) {
      heard.server = at - ASKS; // a page that slept begins to count now
      heard.asked = at;
    }
    if (heard.asked) ask();
    if (silence() > ENDS && !net.farmComes) cut();
  }, 1000);
  return () => {
    clearInterval(timer);
    heard.asked = 0;
  };
}

/** Seconds without a word from the host after which his farm doesn't go on here either: its hours would jump back. */
const STANDS = 5;
export const farmStands = () => now() - heard.host >= STANDS;

HUD_LINES.push(() => {
  if (!playing()) return '';
  if (silence() > TELLS) return 'O servidor não responde. Tentando de novo...';
  const host = net.mode === 'guest' && net.peers.get(net.hostId);
  return host && now() - heard.host > TELLS
    ? `A fazenda está parada: ${host.nick} não responde`
    : '';
});
