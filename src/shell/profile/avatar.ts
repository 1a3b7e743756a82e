import { html, svg } from 'lit-html';
import { profile, xpNeed } from './profile';

/** Length of the ring around the farmer's face, a circle of radius 29. */
const RING = 182.2;

/** How much of the ring is still empty. */
export const ringOffset = () => (RING * (1 - profile.xp / xpNeed(profile.lvl))).toFixed(1);

/** The farmer in outline, until he has a portrait of his own. */
const face = svg`
  <path d="M14 54c1-11 8-16 18-16s17 5 18 16Z" fill="#c8463c" />
  <circle cx="32" cy="29" r="12" fill="#f0c08c" />
  <path d="M20 24c1-11 5-15 12-15s11 4 12 15Z" fill="#e8c872" />
  <path d="M9 25c7 4 39 4 46 0-5-4-13-5-23-5s-18 1-23 5Z" fill="#f3d88a" />
  <path d="M20 21c7 2 17 2 24 0" fill="none" stroke="#8a3a2a" stroke-width="3" />
`;

/** The farmer's face in its ring of experience. */
export const avatar = (ringId: string) => html`
  <svg class="avatar" viewBox="0 0 64 64" aria-hidden="true">
    <circle cx="32" cy="32" r="29" fill="#bfe0ee" />
    <g data-avatar>${face}</g>
    <circle class="ring-bed" cx="32" cy="32" r="29" />
    <circle
      id=${ringId}
      class="ring"
      cx="32"
      cy="32"
      r="29"
      stroke-dasharray=${RING}
      stroke-dashoffset=${ringOffset()}
    />
  </svg>
`;
