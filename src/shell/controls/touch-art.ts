import { html } from 'lit-html';

/** Icon of the button that changes the camera's distance. */
export const cameraIcon = html`
  <svg viewBox="0 0 32 32" aria-hidden="true">
    <path d="M11 8.5 12.8 6h6.4L21 8.5h4.5A3.5 3.5 0 0 1 29 12v10.5a3.5 3.5 0 0 1-3.5 3.5h-19A3.5 3.5 0 0 1 3 22.5V12a3.5 3.5 0 0 1 3.5-3.5Z" fill="#8a5a33" stroke="#4a2f1b" stroke-width="1.8" />
    <circle cx="16" cy="17" r="6.2" fill="#fff6df" stroke="#4a2f1b" stroke-width="1.8" />
    <circle cx="16" cy="17" r="3.4" fill="#5bb4dd" />
    <circle cx="14.6" cy="15.6" r="1.2" fill="#fff" />
    <circle cx="25" cy="12.5" r="1.3" fill="#ffc23d" />
  </svg>
`;

/** Icon of the button for running. */
export const bootIcon = html`
  <svg viewBox="0 0 40 40" aria-hidden="true">
    <g stroke-linecap="round" stroke-linejoin="round">
      <path class="dash" d="M3 13h7M1.5 20h7M4 27h5" fill="none" stroke="#c98311" stroke-width="2.8" />
      <path d="M15 6h10l.8 11.5c.2 2.3 1.6 3.3 4.2 4 4 1 6.5 3 6.5 6.5v1H14.5c-1.5-7 .2-14 .5-23Z" fill="#b5713a" stroke="#4a2f1b" stroke-width="2" />
      <path d="M13.7 29h23v2.2a2 2 0 0 1-2 2H15.7a2 2 0 0 1-2-2Z" fill="#4a2f1b" stroke="#4a2f1b" stroke-width="1.6" />
      <path d="M14.5 6h11v4.5h-11Z" fill="#ffe2a6" stroke="#4a2f1b" stroke-width="2" />
      <path d="m22.5 17 3.5-1m-3 4.8 3.8-1.8" fill="none" stroke="#ffe2a6" stroke-width="1.8" />
    </g>
  </svg>
`;

/** An upright phone, with an arrow that asks to turn it. */
export const turnPhoneIcon = html`
  <svg viewBox="0 0 120 120" aria-hidden="true">
    <path d="M17 52a46 46 0 0 1 32-34m-5-9 8 8-7 9" fill="none" stroke="#ffc23d" stroke-width="6" stroke-linecap="round" stroke-linejoin="round" />
    <g class="phone">
      <rect x="39" y="24" width="44" height="78" rx="9" fill="#4a2f1b" />
      <g transform="rotate(-90 61 63)">
        <rect x="32" y="46" width="58" height="34" rx="3" fill="#9ad7f2" />
        <circle cx="77" cy="56" r="5.5" fill="#ffd84a" />
        <path d="M32 70c14-10 30-9 58 0v7a3 3 0 0 1-3 3H35a3 3 0 0 1-3-3Z" fill="#74b03c" />
        <path d="M42 70v-9l7-6 7 6v9Z" fill="#fff6df" />
        <path d="m39 62 10-9 10 9Z" fill="#e2604d" />
      </g>
    </g>
  </svg>
`;
