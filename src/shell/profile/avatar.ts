import { html, render, svg } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { profile, xpNeed } from './profile';

/** Circumference of the experience ring, which has a radius of 29. */
const RING_LENGTH = 182.2;

/** Returns the length of the part of the ring that isn't filled yet, for `stroke-dashoffset`. */
export const unfilledRingLength = () =>
  (RING_LENGTH * (1 - profile.xp / xpNeed(profile.lvl))).toFixed(1);

/** Drawing that is shown if there is no portrait. */
const defaultFace = svg`
  <path d="M14 54c1-11 8-16 18-16s17 5 18 16Z" fill="#c8463c" />
  <circle cx="32" cy="29" r="12" fill="#f0c08c" />
  <path d="M20 24c1-11 5-15 12-15s11 4 12 15Z" fill="#e8c872" />
  <path d="M9 25c7 4 39 4 46 0-5-4-13-5-23-5s-18 1-23 5Z" fill="#f3d88a" />
  <path d="M20 21c7 2 17 2 24 0" fill="none" stroke="#8a3a2a" stroke-width="3" />
`;

/** Returns the portrait of this player's farmer as a data URL, or null. Implemented by `creator/my-farmer.ts`. */
export const ownPortrait = hook((): string | null => null);

/** Elements that show the player's face. */
const faceElements = new Set<Element>();

/** Updates the player's face everywhere on the page. */
export function updateFaces(): void {
  const image = ownPortrait();
  const faceDrawing = image
    ? svg`<clipPath id="faceRim"><circle cx="32" cy="32" r="28" /></clipPath>
        <image href=${image} x="1" y="0" width="62" height="62" clip-path="url(#faceRim)" />`
    : defaultFace;
  for (const element of faceElements) {
    if (element.isConnected) render(faceDrawing, element as HTMLElement);
    else faceElements.delete(element);
  }
}

function addFaceElement(element?: Element) {
  if (!element || faceElements.has(element)) return;
  faceElements.add(element);
  // waits until the element is on the page; behind the start screen, the farmer isn't known yet
  if (game.state !== 'menu') queueMicrotask(updateFaces);
}

/** Draws the player's face inside the experience ring. */
export const avatar = (ringId: string) => html`
  <svg class="avatar" viewBox="0 0 64 64" aria-hidden="true">
    <circle cx="32" cy="32" r="29" fill="#bfe0ee" />
    <g data-avatar ${ref(addFaceElement)}></g>
    <circle class="ring-bed" cx="32" cy="32" r="29" />
    <circle
      id=${ringId}
      class="ring"
      cx="32"
      cy="32"
      r="29"
      stroke-dasharray=${RING_LENGTH}
      stroke-dashoffset=${unfilledRingLength()}
    />
  </svg>
`;
