import './meter.css';
import { set } from '../../engine/core/set';
import { API_BASE } from '../../online/addresses';
import { net } from '../../online/net';
import { gfx } from './options';

/** Period over which frames are counted, in ms. */
const COUNT_PERIOD = 700;
/** Interval between two pings, in ms. */
const PING_INTERVAL = 4000;

const gfxMed = { el: null as HTMLElement | null, from: 0, n: 0 };

/** Response time of the server: the shortest of three requests, since the first one also opens the connection. */
const ping = {
  samples: [] as number[],
  last: -PING_INTERVAL,
  busy: false,
  ms: null as number | null,
};

function measurePing(now: number) {
  if (!net.mode) {
    ping.samples = [];
    ping.ms = null;
    return;
  }
  if (ping.busy || now - ping.last < PING_INTERVAL) return;
  ping.busy = true;
  ping.last = now;
  const sent = performance.now();
  const address = `${new URL(API_BASE, location.href).origin}/health?t=${Date.now()}`;
  fetch(address, { mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(PING_INTERVAL) })
    .then(() => {
      ping.samples = [...ping.samples, performance.now() - sent].slice(-3);
      ping.ms = Math.round(Math.min(...ping.samples));
    })
    .catch(() => {
      ping.ms = null;
    })
    .finally(() => {
      ping.busy = false;
    });
}

const rateFps = (fps: number) => (fps >= 50 ? 'bom' : fps >= 30 ? 'medio' : 'ruim');

/** Counts the frames that are drawn, and shows the frame rate if the player wants to see it. */
export function gfxMedida(now: number): void {
  if (!gfx.medidor) {
    gfxMed.from = 0;
    if (gfxMed.el) gfxMed.el.hidden = true;
    return;
  }
  gfxMed.el ??= makeMeter();
  gfxMed.el.hidden = false;
  measurePing(now);
  if (!gfxMed.from) set(gfxMed, { from: now, n: 0 });
  else gfxMed.n++;
  const passed = now - gfxMed.from;
  if (passed < COUNT_PERIOD) return;
  const fps = Math.round((gfxMed.n * 1000) / passed);
  gfxMed.el.textContent = `${fps} FPS${ping.ms === null ? '' : ` · ping ${ping.ms} ms`}`;
  gfxMed.el.className = rateFps(fps);
  set(gfxMed, { from: now, n: 0 });
}

function makeMeter(): HTMLElement {
  const el = document.createElement('div');
  el.id = 'gfxMed';
  el.setAttribute('aria-hidden', 'true');
  document.body.append(el);
  return el;
}
