import './faces.css';
import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { readLook } from '../../farm/looks';
import { drawPortrait, portraitMem } from '../../shell/creator/portrait';
import { isMapMoving } from '../map/view';

/** Called when new portraits have been drawn, so that everything with portraits draws itself again. */
export const portraitsDrawn = hook((): void => {});

/** Portraits as image URLs, by the JSON of the look, oldest first; null if it couldn't be drawn. */
const portraits = new Map<string, string | null>();
/** Maximum number of portraits kept. */
const MAX_PORTRAITS = 400;
/** Looks whose portrait isn't drawn yet, by their JSON. */
const waitingLooks = new Map<string, unknown>();
/** Pause after each portrait, in ms: drawing one takes a while, and the game has to go on. */
const DRAW_PAUSE = 40;
/** Pause in ms before the next attempt to draw while the map is moving: drawing would make it stutter. */
const MAP_MOVING_PAUSE = 150;
/** Milliseconds after which a portrait that couldn't be drawn may be tried again. */
const RETRY_DELAY = 10_000;
let drawTimer = 0;

function scheduleDrawing(delay = DRAW_PAUSE) {
  if (!drawTimer && waitingLooks.size) drawTimer = window.setTimeout(drawNextPortrait, delay);
}

/** Returns the key of the first waiting look whose portrait belongs in the container. */
function findWaitingLookKey(container: Element) {
  const portraitElements = [...container.querySelectorAll<HTMLElement>('[data-rosto]')];
  const keys = new Set(portraitElements.map(({ dataset }) => dataset.rosto));
  return [...waitingLooks.keys()].find((key) => keys.has(key));
}

function drawWaitingPortrait(key: string) {
  const look = waitingLooks.get(key);
  waitingLooks.delete(key);
  const portrait = drawPortrait(readLook(look) ?? undefined, 'image/webp');
  portraits.set(key, portrait);
  if (!portrait) window.setTimeout(() => portraits.delete(key), RETRY_DELAY);
  for (const oldest of portraits.keys()) {
    if (portraits.size <= MAX_PORTRAITS) break;
    portraits.delete(oldest);
  }
}

function drawNextPortrait() {
  drawTimer = 0;
  if (isMapMoving()) {
    scheduleDrawing(MAP_MOVING_PAUSE);
    return;
  }
  const [oldestKey] = waitingLooks.keys();
  const key = findWaitingLookKey(document.body) ?? oldestKey;
  if (key === undefined) return;
  drawWaitingPortrait(key);
  scheduleDrawing();
  if (!waitingLooks.size || waitingLooks.size % 6 === 0) portraitsDrawn();
}

/**
 * Draws the missing portraits in the container, for at most `timeBudget` ms. After each one, `onProgress` receives the
 * progress, from 0 to 1.
 */
export async function mwRostosJa(
  container: Element,
  timeBudget: number,
  onProgress: (share: number) => void,
): Promise<void> {
  const deadline = performance.now() + timeBudget;
  const initialCount = waitingLooks.size;
  for (;;) {
    const key = performance.now() < deadline ? findWaitingLookKey(container) : undefined;
    if (key === undefined) break;
    drawWaitingPortrait(key);
    onProgress(1 - waitingLooks.size / initialCount);
    await new Promise((resolve) => window.setTimeout(resolve));
  }
  portraitsDrawn();
}

/** Renders a player's portrait, or the first letter of their nickname until the portrait is drawn. */
export function mwImg(nick: string, look?: unknown) {
  const key = JSON.stringify(readLook(look) ?? {});
  const image = portraits.get(key) ?? portraitMem.get(key);
  if (!image && !portraits.has(key)) {
    waitingLooks.set(key, look);
    scheduleDrawing();
  }
  return html`
    <span class="mw-face" data-rosto=${key}>
      ${image ? html`<img src=${image} alt="" />` : ([...nick][0]?.toUpperCase() ?? '?')}
    </span>
  `;
}
