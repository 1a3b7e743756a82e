import './speech.css';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { $, view } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { touch } from '../../shell/controls/touch';
import { answersTop } from './answers';
import type { FalaLine } from './lines';

const bubble = document.createElement('div');
bubble.id = 'falaBubble';
bubble.hidden = true;
bubble.innerHTML = '<b><span></span><i></i></b><p></p>';
const name = bubble.querySelector('span');
const words = bubble.querySelector('p');

/** What the bubble knows of its place. */
const place = {
  /** letters shown */
  shown: -1,
  /** the lowest that its tip may lie, in pixels from above, and when that was last measured */
  low: 0,
  measured: 0,
  /** the farmer's plate in the upper left corner, with his health below it: it stays free */
  plate: { right: 0, bottom: 0 },
  /** on a phone the row of missions below that: it stays free too */
  row: { right: 0, bottom: 0 },
};

export function showBubble({ w, text, bub }: FalaLine): void {
  if (!bubble.isConnected) $('hud')?.append(bubble);
  if (name) name.textContent = w.nome;
  // it has its size from the start, so that it doesn't grow with the words
  if (words) words.replaceChildren(text, document.createElement('span'));
  bubble.hidden = !bub;
  bubble.classList.remove('fading');
  bubble.classList.add('speaks');
  place.shown = -1;
}

export const hideBubble = () => {
  bubble.hidden = true;
};

/** Shows the first n letters; the rest keeps its room. */
export function showText({ text }: FalaLine, n: number): void {
  if (n === place.shown || !words) return;
  place.shown = n;
  const rest = document.createElement('span');
  rest.textContent = text.slice(n);
  words.replaceChildren(text.slice(0, n), rest);
}

/** How far above the row of tools the bubble stays, in pixels. */
const OFF_BAR = 26;

function lowest(): number {
  const bar = $('hotbar')?.getBoundingClientRect().top;
  const free = bar === undefined ? view.H - 110 : bar - OFF_BAR;
  return Math.min(answersTop() ?? Infinity, free) - 12;
}

/** Lets the bubble's tip stand over who speaks; it stays in the window when he doesn't. */
export function placeBubble({ w, ended }: FalaLine, fades: boolean): void {
  if (bubble.hidden) return;
  bubble.classList.toggle('fading', fades);
  bubble.classList.toggle('speaks', !ended);
  bubble.classList.toggle('covered', game.state === 'panel');
  const at = performance.now();
  if (at - place.measured > 300) {
    place.measured = at;
    place.low = lowest();
    place.plate.right = document.querySelector('.hud-left')?.getBoundingClientRect().right ?? 0;
    place.plate.bottom = $('hpWrap')?.getBoundingClientRect().bottom ?? 0;
    const row = touch.on ? $('trilha')?.getBoundingClientRect() : null;
    place.row = { right: row?.right ?? 0, bottom: row?.bottom ?? 0 };
  }
  const { x, z } = w.at();
  const p = toScreen(x, w.headY, z);
  const { offsetWidth: wide, offsetHeight: high } = bubble;
  const left = clamp(p.x, wide / 2 + 8, view.W - wide / 2 - 8);
  const under = ({ right, bottom }: typeof place.row) => (left - wide / 2 < right ? bottom : 0);
  const top = Math.max(under(place.plate), under(place.row));
  const tip = Math.max(top + high + 18, Math.min(place.low, p.ok ? p.y : Infinity));
  const { style } = bubble;
  style.transform = `translate(${left - wide / 2}px, ${tip - high - 10}px)`;
  style.setProperty('--tail', `${clamp(wide / 2 + p.x - left, 18, wide - 18)}px`);
  bubble.classList.toggle('apart', !p.ok || tip < p.y - 4);
}
