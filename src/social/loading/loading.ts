import './loading.css';
import { html, render } from 'lit-html';
import { set } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';

/** The picture that covers everything while one screen makes way for another. */
export const CARGA = {
  /** its element, once it has been needed */
  el: null as HTMLElement | null,
  /** it covers the screen; false as soon as it fades */
  on: false,
  /** how many there have been: whoever waits looks whether his is still the last */
  n: 0,
  /** percent, not rounded */
  p: 0,
  /** what is being done */
  tx: '',
  /** when it was shown, in ms of the page's clock */
  t0: 0,
  // timers: of the bar that creeps, and of what ends or hides the picture
  iv: 0,
  fimT: 0,
  /** tells who waits for its end */
  res: null as (() => void) | null,
};

/** Milliseconds: between two steps of the creeping bar, of "Pronto!" at least, and of the fade. */
const CREEP = 120;
const DONE = 220;
const FADE = 260;

const ICONS = { casa: 'lar', mundo: 'mundo' };

const screen = { icon: 'mundo' as keyof typeof ICONS, title: '' };

function make() {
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
        ${ico(ICONS[screen.icon])}
        <h2>${screen.title}</h2>
        <i><b style="width:${percent}%"></b></i>
        <p>${line}</p>
      </div>
    `,
    el,
  );
}

/** Stops every timer of the last picture, and lets go whoever waits for its end. */
function stop() {
  window.clearInterval(CARGA.iv);
  window.clearTimeout(CARGA.fimT);
  CARGA.res?.();
  set(CARGA, { iv: 0, fimT: 0, res: null });
}

/** Covers the screen; returns the number by which a later one is told from this. */
export function cargaMostra(title: string, icon: 'casa' | 'mundo'): number {
  CARGA.el ??= make();
  stop();
  set(screen, { icon, title });
  set(CARGA, { on: true, p: 0, tx: '', t0: performance.now() });
  CARGA.el.classList.remove('sai', 'corre');
  CARGA.el.hidden = false;
  cargaPinta();
  return ++CARGA.n;
}

/** The bar goes on to this, never back. */
export function cargaPasso(percent: number, text = ''): void {
  if (!CARGA.on) return;
  window.clearInterval(CARGA.iv);
  CARGA.iv = 0;
  CARGA.el?.classList.remove('corre');
  CARGA.p = Math.max(CARGA.p, percent);
  if (text) CARGA.tx = text;
  cargaPinta();
}

/** While nobody knows how long it takes: the bar comes ever nearer, and never there. */
export function cargaCorre(towards: number, text: string): void {
  if (!CARGA.on) return;
  cargaPasso(0, text);
  CARGA.el?.classList.add('corre');
  CARGA.iv = window.setInterval(() => {
    CARGA.p += Math.max(0, towards - CARGA.p) * 0.07;
    cargaPinta();
  }, CREEP);
}

/** What was last painted is on the screen: heavy work may begin. */
export const cargaQuadro = () =>
  new Promise<void>((drawn) => requestAnimationFrame(() => requestAnimationFrame(() => drawn())));

function leave() {
  stop();
  CARGA.on = false;
  CARGA.el?.classList.add('sai');
  CARGA.fimT = window.setTimeout(() => {
    if (CARGA.el) CARGA.el.hidden = true;
  }, FADE);
}

/** Shows that all is ready, then clears the screen; `least` ms after it was covered. */
export async function cargaFim(least = 700): Promise<void> {
  if (!CARGA.on) return;
  cargaPasso(100);
  stop();
  await new Promise<void>((done) => {
    CARGA.res = done;
    const wait = Math.max(DONE, least - (performance.now() - CARGA.t0));
    CARGA.fimT = window.setTimeout(leave, wait);
  });
}

/** Clears the screen at once: what it covered has failed or was given up. */
export function cargaSai(): void {
  if (CARGA.on) leave();
}
