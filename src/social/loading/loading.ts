import './loading.css';
import { html, render } from 'lit-html';
import { set } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';

/** The loading screen, shown while one scene replaces another. */
export const CARGA = {
  /** its element; null until it is first needed */
  el: null as HTMLElement | null,
  /** true while it covers the screen, until it begins to fade */
  on: false,
  /** number of the latest loading screen: a task compares it to find out whether its own was replaced */
  n: 0,
  /** progress in percent, not rounded */
  p: 0,
  /** description of the current step */
  tx: '',
  /** when it was shown, in ms since the page was loaded */
  t0: 0,
  // timers: one moves the bar, the other closes the loading screen
  iv: 0,
  fimT: 0,
  /** resolves the promise of `cargaFim` */
  res: null as (() => void) | null,
};

/** Interval between two steps of the bar while the duration is unknown, in ms. */
const BAR_INTERVAL = 120;
/** Minimum time for which "Pronto!" is shown, in ms. */
const MIN_DONE_TIME = 220;
/** Duration of the fade, in ms. */
const FADE_TIME = 260;

const ICONS = { casa: 'lar', mundo: 'mundo' };

const heading = { icon: 'mundo' as keyof typeof ICONS, title: '' };

function createScreen() {
  const el = document.createElement('div');
  el.id = 'trvCarga';
  el.setAttribute('role', 'status');
  el.hidden = true;
  for (const kind of ['pointerdown', 'pointerup', 'click', 'touchstart', 'wheel']) {
    el.addEventListener(kind, (e) => e.stopPropagation(), { passive: true });
  }
  document.body.append(el);
  return el;
}

function cargaPinta() {
  const { el, p, tx } = CARGA;
  if (!el) return;
  const percent = Math.min(100, Math.round(p));
  const line = percent === 100 ? 'Pronto!' : `${tx && `${tx}… `}${percent}%`;
  render(
    html`
      <div>
        ${ico(ICONS[heading.icon])}
        <h2>${heading.title}</h2>
        <i><b style="width:${percent}%"></b></i>
        <p>${line}</p>
      </div>
    `,
    el,
  );
}

/** Stops all timers, and resolves the promise of `cargaFim`. */
function stopTimers() {
  window.clearInterval(CARGA.iv);
  window.clearTimeout(CARGA.fimT);
  CARGA.res?.();
  set(CARGA, { iv: 0, fimT: 0, res: null });
}

/** Shows the loading screen; returns its number. */
export function cargaMostra(title: string, icon: 'casa' | 'mundo'): number {
  CARGA.el ??= createScreen();
  stopTimers();
  set(heading, { icon, title });
  set(CARGA, { on: true, p: 0, tx: '', t0: performance.now() });
  CARGA.el.classList.remove('sai', 'corre');
  CARGA.el.hidden = false;
  cargaPinta();
  return ++CARGA.n;
}

/** Moves the bar forward to a percentage, never back. */
export function cargaPasso(percent: number, text = ''): void {
  if (!CARGA.on) return;
  window.clearInterval(CARGA.iv);
  CARGA.iv = 0;
  CARGA.el?.classList.remove('corre');
  CARGA.p = Math.max(CARGA.p, percent);
  if (text) CARGA.tx = text;
  cargaPinta();
}

/** Moves the bar slowly towards a percentage that it never reaches, for a step of unknown duration. */
export function cargaCorre(towards: number, text: string): void {
  if (!CARGA.on) return;
  cargaPasso(0, text);
  CARGA.el?.classList.add('corre');
  CARGA.iv = window.setInterval(() => {
    CARGA.p += Math.max(0, towards - CARGA.p) * 0.07;
    cargaPinta();
  }, BAR_INTERVAL);
}

/** Resolves when the last changes are on the screen, so that heavy work can begin. */
export const cargaQuadro = () =>
  new Promise<void>((drawn) => requestAnimationFrame(() => requestAnimationFrame(() => drawn())));

function fadeOut() {
  stopTimers();
  CARGA.on = false;
  CARGA.el?.classList.add('sai');
  CARGA.fimT = window.setTimeout(() => {
    if (CARGA.el) CARGA.el.hidden = true;
  }, FADE_TIME);
}

/** Shows "Pronto!", then hides the loading screen, at the earliest `least` ms after it was shown. */
export async function cargaFim(least = 700): Promise<void> {
  if (!CARGA.on) return;
  cargaPasso(100);
  stopTimers();
  await new Promise<void>((done) => {
    CARGA.res = done;
    const wait = Math.max(MIN_DONE_TIME, least - (performance.now() - CARGA.t0));
    CARGA.fimT = window.setTimeout(fadeOut, wait);
  });
}

/** Hides the loading screen at once, because a step has failed or was cancelled. */
export function cargaSai(): void {
  if (CARGA.on) fadeOut();
}
