import './loading.css';
import { html, render, svg } from 'lit-html';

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

const ICONS = {
  casa: svg`
    <path d="M24 56h72v44a6 6 0 0 1-6 6H30a6 6 0 0 1-6-6z" fill="#fff2d6" />
    <path d="M24 56h72v9H24z" fill="#e6cfa2" />
    <path d="M78 20h12v24L78 33z" fill="#a8703e" />
    <path d="M60 12 8 56q-3 8 5 8h94q8 0 5-8z" fill="#d9503f" />
    <path d="M60 12 8 56q-3 8 5 8h5l42-38z" fill="#f0705c" />
    <path d="M49 106V82a11 11 0 0 1 22 0v24z" fill="#8a5530" />
    <circle cx="66" cy="92" r="2.4" fill="#ffc23d" />
    <path d="M31 75h12v13H31zM77 75h12v13H77z" fill="#8fd3ef" stroke="#a8703e" stroke-width="3" />
  `,
  mundo: svg`
    <circle cx="60" cy="60" r="48" fill="#58b7e6" />
    <g fill="#7cc043">
      <path d="M20 34q14-18 34-21 10 1 6 9-2 6 4 9 6 4-1 10-9 3-10 11-3 9-12 6-8-5-15 0-9 2-12-6 1-11 6-18z" />
      <path d="M76 40q10-8 20-4 10 10 12 24-2 18-13 31-9 3-9-7 1-8-7-11-11-3-10-14 0-12 7-19z" />
      <path d="M30 72q10-3 18 5 6 8-1 15-3 7-9 8-13-9-16-24 3-4 8-4z" />
    </g>
    <path d="M60 12a48 48 0 0 1 0 96 60 60 0 0 0 0-96z" fill="#123f5c" opacity="0.14" />
    <path d="M28 40q8-15 22-20" fill="none" stroke="#fff" stroke-linecap="round" stroke-width="6" opacity="0.7" />
  `,
};

const screen = { icon: 'mundo' as keyof typeof ICONS, title: '' };

function make() {
  const el = document.createElement('div');
  el.id = 'trvCarga';
  el.role = 'status';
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
        <svg viewBox="0 0 120 120" aria-hidden="true">${ICONS[screen.icon]}</svg>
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
  Object.assign(CARGA, { iv: 0, fimT: 0, res: null });
}

/** Covers the screen; returns the number by which a later one is told from this. */
export function cargaMostra(title: string, icon: 'casa' | 'mundo'): number {
  CARGA.el ??= make();
  stop();
  Object.assign(screen, { icon, title });
  Object.assign(CARGA, { on: true, p: 0, tx: '', t0: performance.now() });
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
