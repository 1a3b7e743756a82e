import './speech.css';
import { clamp, lerp } from '../../engine/core/maths';
import { $, view } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { type Box, freeSpot, PEOPLE_TO_KEEP_CLEAR, personBox, SPEECH } from '../../shell/free-spot';
import type { FalaLine, Speaker } from './lines';

const bubble = document.createElement('div');
bubble.id = 'falaBubble';
bubble.hidden = true;
bubble.innerHTML = '<b><span></span><i></i></b><p></p>';
const nameLabel = bubble.querySelector('span');
const textBox = bubble.querySelector('p');

/** Number of letters that are visible. */
let visibleLetters = -1;
/** The bubble's width and height in pixels, measured once for each line; 0 until then. */
const size = { wide: 0, high: 0 };

let currentSpeaker: Speaker | undefined;
PEOPLE_TO_KEEP_CLEAR.push(() => (bubble.hidden ? undefined : currentSpeaker?.at()));

export function showBubble(line: FalaLine): void {
  const { w: speaker, bub } = line;
  if (!bubble.isConnected) $('hud')?.append(bubble);
  if (nameLabel) nameLabel.textContent = speaker.nome;
  bubble.hidden = !bub;
  bubble.classList.remove('fading');
  bubble.classList.add('speaks');
  visibleLetters = -1;
  showText(line, 0); // lays out the whole text, so that the bubble doesn't grow with it
  size.wide = 0;
  currentSpeaker = speaker;
}

export const hideBubble = () => {
  bubble.hidden = true;
};

/** Shows the first n letters. The rest is invisible but takes up its space. */
export function showText({ text }: FalaLine, n: number): void {
  if (n === visibleLetters || !textBox) return;
  visibleLetters = n;
  const rest = document.createElement('span');
  rest.textContent = text.slice(n);
  textBox.replaceChildren(text.slice(0, n), rest);
}

/** Length of the bubble's tail, in pixels. */
const TAIL_LENGTH = 10;

/** Height in pixels that the bubble needs above the speaker; 0 behind a mission's card, which hides it. */
export const bubbleHeight = () =>
  document.body.classList.contains('fala-card') ? 0 : size.high + TAIL_LENGTH;

type Side = 'low' | 'top' | 'left' | 'right';

/** Maximum distance in pixels at which the tail still points at the speaker, for each side. */
const TAIL_REACH = { low: TAIL_LENGTH + 4, top: 30, left: 30, right: 30 };

/** Returns the side of a moved bubble on which the speaker stands, or undefined if the speaker is too far away. */
function speakerSide(box: Box, body: Box): Side | undefined {
  const gaps = {
    low: body.top - box.bottom,
    top: box.top - body.bottom,
    left: box.left - body.right,
    right: body.left - box.right,
  };
  const sides = Object.keys(gaps) as Side[];
  const side = sides.reduce((a, b) => (gaps[b] > gaps[a] ? b : a));
  return gaps[side] <= TAIL_REACH[side] ? side : undefined;
}

/** Points the bubble's tail at the speaker. A bubble that wasn't moved is straight above them. */
function pointTail(speaks: Box | null, box: Box, moved: boolean) {
  const side = speaks && (moved ? speakerSide(box, speaks) : 'low');
  bubble.dataset.tail = side || 'none';
  if (!speaks) return;
  const { left, right, top, bottom } = speaks;
  const along =
    side === 'left' || side === 'right'
      ? clamp(lerp(top, bottom, 0.4) - box.top, 18, size.high - 18)
      : clamp((left + right) / 2 - box.left, 18, size.wide - 18);
  bubble.style.setProperty('--tail', `${along}px`);
}

/** Places the bubble above the speaker, or at the nearest free spot. */
export function placeBubble({ w: speaker, ended }: FalaLine, fades: boolean): void {
  if (bubble.hidden) return;
  bubble.classList.toggle('fading', fades);
  bubble.classList.toggle('speaks', !ended);
  const at = speaker.at();
  const { x, y, ok } = toScreen(at.x, speaker.headY, at.z);
  const body = ok ? personBox(at) : null;
  if (!size.wide) {
    size.wide = bubble.offsetWidth;
    size.high = bubble.offsetHeight;
  }
  const { wide, high } = size;
  const over = ok ? x : view.W - x; // behind the camera the projection is mirrored
  const left = clamp(over, wide / 2 + 8, view.W - wide / 2 - 8) - wide / 2;
  const top = (body ? y : view.H / 2) - high - TAIL_LENGTH;
  const offset = freeSpot(SPEECH, {
    left,
    top,
    right: left + wide,
    bottom: top + high + TAIL_LENGTH,
  });
  const { style } = bubble;
  style.transform = `translate(${left}px, ${top}px)`;
  style.translate = `${offset.x}px ${offset.y}px`;
  const box = {
    left: left + offset.x,
    top: top + offset.y,
    right: left + offset.x + wide,
    bottom: top + offset.y + high,
  };
  pointTail(body && { ...body, top: y }, box, Math.hypot(offset.x, offset.y) > 4);
}
