import { html, svg, type TemplateResult } from 'lit-html';

/** Circumference of the ring around the dial that shows the time of day. Its radius is 28. */
export const RING_LENGTH = 175.9;

export type SkyState = 'sun' | 'moon' | 'full' | 'rain';

/** Icons for the sky on the clock's dial, centred on (0, 0); `full` is the full moon. */
export const SKY_ICONS: Record<SkyState, TemplateResult> = {
  sun: svg`
    <g stroke="#ffb224" stroke-width="2.6" stroke-linecap="round">
      ${[0, 45, 90, 135, 180, 225, 270, 315].map(
        (angle) => svg`<path d="M0-9.4V-11.6" transform=${`rotate(${angle})`} />`,
      )}
    </g>
    <circle r="7.4" fill="#ffd84a" stroke="#f29a17" stroke-width="1.6" />
  `,
  moon: svg`
    <path d="M3-8.6A8.8 8.8 0 1 0 8.6 3 7.2 7.2 0 0 1 3-8.6Z" fill="#fff3c4" stroke="#d9c27a" stroke-width="1.4" />
  `,
  full: svg`
    <circle r="11.5" fill="#fff7d6" opacity="0.25" />
    <circle r="8.8" fill="#fff3c4" stroke="#e2cb84" stroke-width="1.4" />
    <g fill="#ead79a">
      <circle cx="-3" cy="-2" r="2" /><circle cx="3" cy="2.6" r="1.7" /><circle cx="2.4" cy="-4.2" r="1.1" />
    </g>
  `,
  rain: svg`
    <g stroke="#4f9fd6" stroke-width="2.2" stroke-linecap="round">
      <path d="M-5 6.5-6.4 10.5M0 6.5-1.4 10.5M5 6.5 3.6 10.5" />
    </g>
    <path d="M-7 4.4a4.6 4.6 0 0 1-.4-9.1A6.4 6.4 0 0 1 4.6-6a5.2 5.2 0 0 1 2 10.4Z" fill="#f4f8fb" stroke="#8fb0c6" stroke-width="1.4" />
  `,
};

/** The dial: a small landscape under the sky, in a ring that fills during the day, and again during the night. */
export const dialArt = svg`
  <clipPath id="dialHole"><circle cx="32" cy="32" r="26" /></clipPath>
  <g clip-path="url(#dialHole)">
    <rect class="sky" width="64" height="64" />
    <g class="stars" fill="#fff">
      <circle cx="17" cy="20" r="1" /><circle cx="27" cy="12" r="1.2" /><circle cx="44" cy="16" r="1" />
      <circle cx="49" cy="27" r="1.2" /><circle cx="36" cy="24" r="0.8" />
    </g>
    <g id="dialIco"></g>
    <path class="far" d="M0 46c10-9 20-8 30-3s22 3 34-5v26H0Z" />
    <path class="near" d="M0 52c14-6 24-3 34 0s20 2 30-2v14H0Z" />
  </g>
  <circle class="ring-bed" cx="32" cy="32" r="28" />
  <circle id="dialProg" cx="32" cy="32" r="28" stroke-dasharray=${RING_LENGTH} stroke-dashoffset=${RING_LENGTH} />
`;

/** Repeats a drawing `count` times around the centre. */
const repeatAround = (count: number, drawing: TemplateResult) =>
  Array.from(
    { length: count },
    (_, i) => svg`<g transform=${`rotate(${(i * 360) / count} 12 12)`}>${drawing}</g>`,
  );

const seasonIcon = (drawing: TemplateResult) => html`
  <svg viewBox="0 0 24 24" aria-hidden="true">${drawing}</svg>
`;

/** A picture of each season: flower, sun, leaf and snowflake. */
export const SEASON_ART: readonly TemplateResult[] = [
  svg`
    ${repeatAround(5, svg`<ellipse cx="12" cy="6.6" rx="3.7" ry="4.5" fill="#f48fb1" stroke="#c9587f" />`)}
    <circle cx="12" cy="12" r="3.1" fill="#ffd54a" stroke="#d99a1b" />
  `,
  svg`
    ${repeatAround(8, svg`<path d="M12 1.6v3.2" stroke="#f0a020" stroke-width="2.6" stroke-linecap="round" />`)}
    <circle cx="12" cy="12" r="5.4" fill="#ffd23f" stroke="#e79a12" stroke-width="1.4" />
  `,
  svg`
    <path d="M20.4 3.6C11 3 4.6 7 4.4 13.4c-.1 3.6 2.6 6.3 6.2 6.2C17 19.4 21 13 20.4 3.6Z" fill="#ee8a2c" stroke="#b65a12" stroke-width="1.4" stroke-linejoin="round" />
    <path d="M3.4 20.6 15.6 8.4M8.2 15.8l.3-4.6M8.2 15.8l4.6-.3" fill="none" stroke="#a04c0e" stroke-width="1.5" stroke-linecap="round" />
  `,
  svg`
    ${repeatAround(6, svg`<path d="M12 12V2.6M9.6 4.4 12 6.9l2.4-2.5" fill="none" stroke="#6cb8ea" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" />`)}
  `,
].map(seasonIcon);

export const heartArt = html`
  <svg class="heart" viewBox="0 0 24 24" aria-hidden="true">
    <path
      d="M12 21C5 15.6 2 12.2 2 8.2 2 5 4.4 2.8 7.2 2.8c2 0 3.7 1 4.8 2.8 1.1-1.8 2.8-2.8 4.8-2.8C19.6 2.8 22 5 22 8.2c0 4-3 7.4-10 12.8Z"
      fill="#ef5b50"
      stroke="#8f2a22"
      stroke-width="1.6"
      stroke-linejoin="round"
    />
    <path d="M6 7.6c.2-1.2 1-1.9 2.1-1.9" fill="none" stroke="#ffc2ba" stroke-width="1.8" stroke-linecap="round" />
  </svg>
`;

export const gearArt = html`
  <svg viewBox="0 0 24 24" width="26" height="26" aria-hidden="true">
    <g fill="currentColor">
      ${repeatAround(8, svg`<rect x="10.2" y="1.4" width="3.6" height="5" rx="1.2" />`)}
      <path fill-rule="evenodd" d="M12 4.4a7.6 7.6 0 1 0 0 15.2 7.6 7.6 0 0 0 0-15.2Zm0 4.7a2.9 2.9 0 1 1 0 5.8 2.9 2.9 0 0 1 0-5.8Z" />
    </g>
  </svg>
`;
