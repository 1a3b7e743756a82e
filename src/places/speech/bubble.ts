import './speech.css';
import { clamp, lerp } from '../../engine/core/maths';
import { $, view } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import {
  offsetToAvoidOverlap,
  PEOPLE_TO_KEEP_CLEAR,
  personRect,
  type ScreenRect,
  SPEECH_LABEL_ID,
} from '../../shell/label-placement';
import type { FalaLine, Speaker } from './lines';

const bubble = document.createElement('div');
bubble.id = 'falaBubble';
bubble.hidden = true;
bubble.innerHTML = '<b><span></span><i></i></b><p></p>';
const nameLabel = bubble.querySelector('span');
const textBox = bubble.querySelector('p');

/** Number of the text's letters that the speech bubble shows; -1 before a new text appears. */
let visibleLetterCount = -1;
/** The bubble's size in pixels, measured once for each line. The width is 0 until then. */
const bubbleSize = { width: 0, height: 0 };

let currentSpeaker: Speaker | undefined;
PEOPLE_TO_KEEP_CLEAR.push(() => (bubble.hidden ? undefined : currentSpeaker?.getPosition()));

export function showBubble(line: FalaLine): void {
  const { speaker, hasBubble } = line;
  if (!bubble.isConnected) $('hud')?.append(bubble);
  if (nameLabel) nameLabel.textContent = speaker.name;
  bubble.hidden = !hasBubble;
  bubble.classList.remove('fading');
  bubble.classList.add('speaks');
  visibleLetterCount = -1;
  showLetters(line, 0); // lays out the whole text, so that the bubble doesn't grow with it
  bubbleSize.width = 0;
  currentSpeaker = speaker;
}

export const hideBubble = () => {
  bubble.hidden = true;
};

/** Shows the first `letterCount` letters. The other letters are invisible but take up their space. */
export function showLetters({ text }: FalaLine, letterCount: number): void {
  if (letterCount === visibleLetterCount || !textBox) return;
  visibleLetterCount = letterCount;
  const hiddenText = document.createElement('span');
  hiddenText.textContent = text.slice(letterCount);
  textBox.replaceChildren(text.slice(0, letterCount), hiddenText);
}

/** Length in pixels of the speech bubble's tail, which points at the speaker. */
const TAIL_LENGTH = 10;

/** Height in pixels that the bubble needs above the speaker; 0 behind a mission's card, which hides it. */
export const bubbleHeight = () =>
  document.body.classList.contains('fala-card') ? 0 : bubbleSize.height + TAIL_LENGTH;

/** A side of the speech bubble; "low" is the bottom. */
type Side = 'low' | 'top' | 'left' | 'right';

/** Maximum distance in pixels between a moved bubble and its speaker, by side. Farther away, the bubble has no tail. */
const TAIL_REACH = { low: TAIL_LENGTH + 4, top: 30, left: 30, right: 30 };

/** Returns the side of a moved bubble on which the speaker stands, or undefined if the speaker is too far away. */
function speakerSide(bubbleRect: ScreenRect, speakerRect: ScreenRect): Side | undefined {
  const gaps = {
    low: speakerRect.top - bubbleRect.bottom,
    top: bubbleRect.top - speakerRect.bottom,
    left: bubbleRect.left - speakerRect.right,
    right: speakerRect.left - bubbleRect.right,
  };
  const sides = Object.keys(gaps) as Side[];
  const side = sides.reduce((a, b) => (gaps[b] > gaps[a] ? b : a));
  return gaps[side] <= TAIL_REACH[side] ? side : undefined;
}

/**
 * Points the bubble's tail at the speaker. `wasMoved`: there was no room above the speaker, so the bubble is somewhere
 * else.
 */
function pointTail(speakerRect: ScreenRect | null, bubbleRect: ScreenRect, wasMoved: boolean) {
  const side = speakerRect && (wasMoved ? speakerSide(bubbleRect, speakerRect) : 'low');
  bubble.dataset.tail = side || 'none';
  if (!speakerRect) return;
  const { left, right, top, bottom } = speakerRect;
  const tailPosition =
    side === 'left' || side === 'right'
      ? clamp(lerp(top, bottom, 0.4) - bubbleRect.top, 18, bubbleSize.height - 18)
      : clamp((left + right) / 2 - bubbleRect.left, 18, bubbleSize.width - 18);
  bubble.style.setProperty('--tail', `${tailPosition}px`);
}

/** Places the bubble above the speaker, or at the nearest free spot. */
export function placeBubble({ speaker, ended: hasEnded }: FalaLine, isFading: boolean): void {
  if (bubble.hidden) return;
  bubble.classList.toggle('fading', isFading);
  bubble.classList.toggle('speaks', !hasEnded);
  const pos = speaker.getPosition();
  const { x, y, isInFront } = toScreen(pos.x, speaker.bubbleY, pos.z);
  const speakerRect = isInFront ? personRect(pos) : null;
  if (!bubbleSize.width) {
    bubbleSize.width = bubble.offsetWidth;
    bubbleSize.height = bubble.offsetHeight;
  }
  const { width, height } = bubbleSize;
  const centreX = isInFront ? x : view.width - x; // behind the camera the projection is mirrored
  const left = clamp(centreX, width / 2 + 8, view.width - width / 2 - 8) - width / 2;
  const top = (speakerRect ? y : view.height / 2) - height - TAIL_LENGTH;
  const offset = offsetToAvoidOverlap(SPEECH_LABEL_ID, {
    left,
    top,
    right: left + width,
    bottom: top + height + TAIL_LENGTH,
  });
  const { style } = bubble;
  style.transform = `translate(${left}px, ${top}px)`;
  style.translate = `${offset.x}px ${offset.y}px`;
  const bubbleRect = {
    left: left + offset.x,
    top: top + offset.y,
    right: left + offset.x + width,
    bottom: top + offset.y + height,
  };
  pointTail(
    speakerRect && { ...speakerRect, top: y },
    bubbleRect,
    Math.hypot(offset.x, offset.y) > 4,
  );
}
