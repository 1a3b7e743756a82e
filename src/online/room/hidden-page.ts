import { frame } from '../../engine/core/stage';
import { net } from '../net';
import { startOnline } from './playing';

// Browsers run no animation frames in a hidden page, and slow down its timers. The guests play on, so on the host's
// device a web worker sends the ticks that keep the simulation running.

/** Interval between two ticks in ms: the longest time step that the simulation takes at once. */
const TICK_INTERVAL = 50;

/**
 * Code of the web worker. It sends a tick only after the page has handled the last one: otherwise, ticks would pile up
 * on a slow device, and delay the guests' messages. `heard`: the page has handled the last tick.
 */
const WORKER_CODE = `
  let heard = true;
  onmessage = () => (heard = true);
  setInterval(() => {
    if (heard) postMessage(0);
    heard = false;
  }, ${TICK_INTERVAL});
`;

let tickWorker: Worker | null = null;

function startTicker(): Worker {
  const codeUrl = URL.createObjectURL(new Blob([WORKER_CODE], { type: 'text/javascript' }));
  const worker = new Worker(codeUrl);
  URL.revokeObjectURL(codeUrl);
  worker.onmessage = () => {
    worker.postMessage(0);
    if (document.hidden && net.role === 'host' && net.peers.size && !net.gone)
      frame(performance.now());
  };
  return worker;
}

/** Runs the web worker that sends the ticks only while the page is hidden during a multiplayer game. */
function updateTicker() {
  tickWorker?.terminate();
  tickWorker = document.hidden && net.role ? startTicker() : null;
}
document.addEventListener('visibilitychange', updateTicker);
startOnline.after(updateTicker); // the page may have been hidden while the room was opening
