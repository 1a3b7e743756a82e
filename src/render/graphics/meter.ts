import './meter.css';
import { setFields } from '../../engine/core/set';
import { API_BASE } from '../../online/addresses';
import { net } from '../../online/net';
import { gfx } from './options';

/** Period in ms over which frames are counted for the frame rate. */
const FRAME_COUNT_PERIOD = 700;
/** Interval between two pings, in ms. */
const PING_INTERVAL = 4000;

/** State of the frame rate display: its element, and the frames counted since `countStart`, a time in ms. */
const gfxMed = { element: null as HTMLElement | null, countStart: 0, frameCount: 0 };

/** Response time of the server: the shortest of three requests, since the first one also opens the connection. */
const ping = {
  samples: [] as number[],
  lastRequestTime: -PING_INTERVAL,
  isBusy: false,
  milliseconds: null as number | null,
};

function measurePing(now: number) {
  if (!net.role) {
    ping.samples = [];
    ping.milliseconds = null;
    return;
  }
  if (ping.isBusy || now - ping.lastRequestTime < PING_INTERVAL) return;
  ping.isBusy = true;
  ping.lastRequestTime = now;
  const requestTime = performance.now();
  const address = `${new URL(API_BASE, location.href).origin}/health?t=${Date.now()}`;
  fetch(address, { mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(PING_INTERVAL) })
    .then(() => {
      ping.samples = [...ping.samples, performance.now() - requestTime].slice(-3);
      ping.milliseconds = Math.round(Math.min(...ping.samples));
    })
    .catch(() => {
      ping.milliseconds = null;
    })
    .finally(() => {
      ping.isBusy = false;
    });
}

const fpsClass = (fps: number) => (fps >= 50 ? 'bom' : fps >= 30 ? 'medio' : 'ruim');

/** Counts the frames that are drawn, and shows the frame rate if the player wants to see it. */
export function gfxMedida(now: number): void {
  if (!gfx.medidor) {
    gfxMed.countStart = 0;
    if (gfxMed.element) gfxMed.element.hidden = true;
    return;
  }
  gfxMed.element ??= makeMeter();
  gfxMed.element.hidden = false;
  measurePing(now);
  if (!gfxMed.countStart) setFields(gfxMed, { countStart: now, frameCount: 0 });
  else gfxMed.frameCount++;
  const countTime = now - gfxMed.countStart;
  if (countTime < FRAME_COUNT_PERIOD) return;
  const fps = Math.round((gfxMed.frameCount * 1000) / countTime);
  gfxMed.element.textContent = `${fps} FPS${ping.milliseconds === null ? '' : ` · ping ${ping.milliseconds} ms`}`;
  gfxMed.element.className = fpsClass(fps);
  setFields(gfxMed, { countStart: now, frameCount: 0 });
}

function makeMeter(): HTMLElement {
  const element = document.createElement('div');
  element.id = 'gfxMed';
  element.setAttribute('aria-hidden', 'true');
  document.body.append(element);
  return element;
}
