import './faces.css';
import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { readLook } from '../../farm/looks';
import { drawPortrait, portraitMem } from '../../shell/creator/portrait';
import { mwMexendo } from '../map/view';

/** Faces have been drawn: whoever shows any draws himself anew. */
export const facesDrawn = hook((): void => {});

/** Faces by the text of their look, the oldest first; null where one couldn't be drawn. */
const faces = new Map<string, string | null>();
const MOST = 400;
/** Looks that wait for their picture, by their text. */
const waiting = new Map<string, unknown>();
/** Milliseconds between two faces, for one takes some and the farm goes on behind; and while the map moves. */
const EVERY = 40;
const MOVING = 150;
/** Milliseconds after which one that couldn't be drawn is tried once more. */
const AGAIN = 10_000;
let timer = 0;

function soon(wait = EVERY) {
  if (!timer && waiting.size) timer = window.setTimeout(drawNext, wait);
}

/** Of the looks that wait, the first that somebody would see now. */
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

/** Draws the faces that are seen in a place, for at most so many milliseconds; `told` hears which share is done. */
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

/** Somebody's face; the first letter of his name until it is drawn. */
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
