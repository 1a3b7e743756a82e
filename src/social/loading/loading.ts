import './loading.css';
import { html, render } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { registerWindow } from '../../shell/panels';

/** The loading screen, shown while one scene replaces another. */
export const CARGA = {
  /** element of the loading screen; null until it is first needed */
  element: null as HTMLElement | null,
  /** true while the loading screen is shown, until it begins to fade */
  isShown: false,
  /** number of the latest loading screen: a task compares it to find out whether its own was replaced */
  screenNumber: 0,
  /** progress in percent, not rounded */
  progress: 0,
  /** description of the current step */
  stepText: '',
  /** when the loading screen was shown, in ms since the page was loaded */
  shownAt: 0,
  // timers: one moves the bar, the other closes the loading screen
  barTimer: 0,
  closeTimer: 0,
  /** resolves the promise of `cargaFim` */
  resolveEnd: null as (() => void) | null,
  /** lets the player act again, even if the loading screen is still shown */
  releasePlayer: () => {},
};

/** Interval between two steps of the bar while the duration is unknown, in ms. */
const BAR_STEP_INTERVAL = 120;
/** Minimum time for which "Pronto!" is shown, in ms. */
const MIN_DONE_TIME = 220;
/** Duration of the fade, in ms. */
const FADE_TIME = 260;

const ICONS = { casa: 'lar', mundo: 'mundo' };

const screenHeading = { icon: 'mundo' as keyof typeof ICONS, title: '' };

function createScreen() {
  const element = document.createElement('div');
  element.id = 'trvCarga';
  element.setAttribute('role', 'status');
  element.hidden = true;
  for (const eventType of ['pointerdown', 'pointerup', 'click', 'touchstart', 'wheel']) {
    element.addEventListener(eventType, (e) => e.stopPropagation(), { passive: true });
  }
  document.body.append(element);
  return element;
}

/** Draws the loading screen. */
function cargaPinta() {
  const { element, progress, stepText } = CARGA;
  if (!element) return;
  const percent = Math.min(100, Math.round(progress));
  const progressText = percent === 100 ? 'Pronto!' : `${stepText && `${stepText}… `}${percent}%`;
  render(
    html`
      <div>
        ${ico(ICONS[screenHeading.icon])}
        <h2>${screenHeading.title}</h2>
        <i><b style="width:${percent}%"></b></i>
        <p>${progressText}</p>
      </div>
    `,
    element,
  );
}

/** Stops all timers, and resolves the promise of `cargaFim`. */
function stopLoadingTimers() {
  window.clearInterval(CARGA.barTimer);
  window.clearTimeout(CARGA.closeTimer);
  CARGA.resolveEnd?.();
  setFields(CARGA, { barTimer: 0, closeTimer: 0, resolveEnd: null });
}

/** Keeps the player from acting until `CARGA.releasePlayer` is called. The back key calls `cancel`. */
export function holdPlayerWhileLoading(cancel = () => {}): void {
  CARGA.releasePlayer();
  CARGA.releasePlayer = registerWindow({
    element: CARGA.element ?? undefined,
    close: cancel,
    pausesGame: true,
  });
}

/** Shows the loading screen; returns its number. The back key calls `cancel`. */
export function cargaMostra(title: string, icon: 'casa' | 'mundo', cancel?: () => void): number {
  CARGA.element ??= createScreen();
  stopLoadingTimers();
  setFields(screenHeading, { icon, title });
  setFields(CARGA, { isShown: true, progress: 0, stepText: '', shownAt: performance.now() });
  CARGA.element.classList.remove('sai', 'corre');
  CARGA.element.hidden = false;
  holdPlayerWhileLoading(cancel);
  cargaPinta();
  return ++CARGA.screenNumber;
}

/** Moves the bar forward to a percentage, never back. */
export function cargaPasso(percent: number, text = ''): void {
  if (!CARGA.isShown) return;
  window.clearInterval(CARGA.barTimer);
  CARGA.barTimer = 0;
  CARGA.element?.classList.remove('corre');
  CARGA.progress = Math.max(CARGA.progress, percent);
  if (text) CARGA.stepText = text;
  cargaPinta();
}

/** Moves the bar slowly towards a percentage that it never reaches, for a step of unknown duration. */
export function cargaCorre(targetPercent: number, text: string): void {
  if (!CARGA.isShown) return;
  cargaPasso(0, text);
  CARGA.element?.classList.add('corre');
  CARGA.barTimer = window.setInterval(() => {
    CARGA.progress += Math.max(0, targetPercent - CARGA.progress) * 0.07;
    cargaPinta();
  }, BAR_STEP_INTERVAL);
}

/** Resolves when the last changes are on the screen, so that heavy work can begin. */
export const cargaQuadro = () =>
  new Promise<void>((resolve) =>
    requestAnimationFrame(() => requestAnimationFrame(() => resolve())),
  );

function fadeOutScreen() {
  stopLoadingTimers();
  CARGA.isShown = false;
  CARGA.releasePlayer();
  CARGA.element?.classList.add('sai');
  CARGA.closeTimer = window.setTimeout(() => {
    if (CARGA.element) CARGA.element.hidden = true;
  }, FADE_TIME);
}

/** Shows "Pronto!", then hides the loading screen, at the earliest `minDuration` ms after it was shown. */
export async function cargaFim(minDuration = 700): Promise<void> {
  if (!CARGA.isShown) return;
  cargaPasso(100);
  stopLoadingTimers();
  await new Promise<void>((resolve) => {
    CARGA.resolveEnd = resolve;
    const delay = Math.max(MIN_DONE_TIME, minDuration - (performance.now() - CARGA.shownAt));
    CARGA.closeTimer = window.setTimeout(fadeOutScreen, delay);
  });
}

/** Hides the loading screen at once, because a step has failed or was cancelled. */
export function cargaSai(): void {
  if (CARGA.isShown) fadeOutScreen();
}
