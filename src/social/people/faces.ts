import './faces.css';
import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { readLook } from '../../farm/looks';
import { drawPortrait, portraitMem } from '../../shell/creator/portrait';
import { mwMexendo } from '../map/view';

/** Called when new portraits have been drawn, so that everything with portraits draws itself again. */
export const facesDrawn = hook((): void => {});

/** Portraits as image URLs, by the JSON of the look, oldest first; null if it couldn't be drawn. */
const faces = new Map<string, string | null>();
/** Maximum number of portraits kept. */
const MOST = 400;
/** Looks whose portrait isn't drawn yet, by their JSON. */
const waiting = new Map<string, unknown>();
/** Pause after each portrait, in ms: drawing one takes a while, and the game has to go on. */
const EVERY = 40;
/** The same pause while the map is moving, in ms. */
const MOVING = 150;
/** Milliseconds after which a portrait that couldn't be drawn may be tried again. */
const AGAIN = 10_000;
let timer = 0;

function soon(wait = EVERY) {
  if (!timer && waiting.size) timer = window.setTimeout(drawNext, wait);
}

/** The first waiting look that is visible inside an element. */
function nextOf(place: Element) {
  const shown = [...place.querySelectorAll<HTMLElement>('[data-rosto]')];
  const keys = new Set(shown.map(({ dataset }) => dataset.rosto));
  return [...waiting.keys()].find((key) => keys.has(key));
}

function draw(key: string) {
  const look = waiting.get(key);
  waiting.delete(key);
  const face = drawPortrait(readLook(look) ?? undefined, 'image/webp');
  faces.set(key, face);
  if (!face) window.setTimeout(() => faces.delete(key), AGAIN);
  for (const oldest of faces.keys()) {
    if (faces.size <= MOST) break;
    faces.delete(oldest);
  }
}

function drawNext() {
  timer = 0;
  if (mwMexendo()) {
    soon(MOVING);
    return;
  }
  const [first] = waiting.keys();
  const key = nextOf(document.body) ?? first;
  if (key === undefined) return;
  draw(key);
  soon();
  if (!waiting.size || waiting.size % 6 === 0) facesDrawn();
}

/** Draws the portraits visible inside an element, for at most `budget` ms; `onProgress` receives the share done. */
export async function mwRostosJa(
  place: Element,
  budget: number,
  told: (share: number) => void,
): Promise<void> {
  const end = performance.now() + budget;
  const all = waiting.size;
  for (;;) {
    const key = performance.now() < end ? nextOf(place) : undefined;
    if (key === undefined) break;
    draw(key);
    told(1 - waiting.size / all);
    await new Promise((go) => window.setTimeout(go));
  }
  facesDrawn();
}

/** A player's portrait, or the first letter of their nickname until it is drawn. */
export function mwImg(nick: string, look?: unknown) {
  const key = JSON.stringify(readLook(look) ?? {});
  const image = faces.get(key) ?? portraitMem.get(key);
  if (!image && !faces.has(key)) {
    waiting.set(key, look);
    soon();
  }
  return html`
    <span class="mw-face" data-rosto=${key}>
      ${image ? html`<img src=${image} alt="" />` : ([...nick][0]?.toUpperCase() ?? '?')}
    </span>
  `;
}
