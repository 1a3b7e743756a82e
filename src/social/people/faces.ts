import './faces.css';
import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { readLook } from '../../farm/looks';
import { portraitMem, portraitURL } from '../../shell/creator/portrait';

/** Faces have been drawn: whoever shows any draws himself anew. */
export const facesDrawn = hook((): void => {});

/** Looks that wait for their picture, by their text. */
const waiting = new Map<string, unknown>();
/** Milliseconds between two faces: one takes some, and the farm goes on behind. */
const EVERY = 40;
let drawing = false;

function soon() {
  if (drawing || !waiting.size) return;
  drawing = true;
  window.setTimeout(drawNext, EVERY);
}

function drawNext() {
  drawing = false;
  const [next] = waiting;
  if (!next) return;
  const [key, look] = next;
  waiting.delete(key);
  portraitURL(readLook(look) ?? undefined);
  soon();
  if (!waiting.size || waiting.size % 6 === 0) facesDrawn();
}

/** Somebody's face; the first letter of his name until it is drawn. */
export function mwImg(nick: string, look?: unknown) {
  const key = JSON.stringify(readLook(look) ?? {});
  const image = portraitMem.get(key);
  if (!image) {
    waiting.set(key, look);
    soon();
  }
  return html`
    <span class="mw-face">
      ${image ? html`<img src=${image} alt="" />` : ([...nick][0]?.toUpperCase() ?? '?')}
    </span>
  `;
}
