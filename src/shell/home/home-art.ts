import { html, svg } from 'lit-html';

/** Draws the game's logo: its name with a sprout. */
export const renderLogo = () => html`
  <h1 class="logo" aria-label="Tralvina">
    ${[...'Tralvina'].map((letter) => html`<span aria-hidden="true">${letter}</span>`)}
    <svg viewBox="0 0 64 46" aria-hidden="true">
      <path class="leaf-a" d="M32 44C10 42 4 24 6 6c18 0 28 12 26 38Z" />
      <path class="leaf-b" d="M32 44c0-22 10-32 26-32 0 18-8 30-26 32Z" />
    </svg>
  </h1>
`;

/** Draws a speaker, crossed out if the sound is off. */
export const speakerIcon = (muted: boolean) => html`
  <svg viewBox="0 0 24 24" width="26" height="26" aria-hidden="true">
    <path d="M4 9v6h4l6 5V4L8 9Z" fill="currentColor" />
    ${
      muted
        ? svg`<path d="m17 9 5 6m0-6-5 6" stroke="currentColor" stroke-width="2.4" stroke-linecap="round" />`
        : svg`<path d="M17 8.5a5 5 0 0 1 0 7M19.5 6a8.5 8.5 0 0 1 0 12" fill="none" stroke="currentColor" stroke-width="2.2" stroke-linecap="round" />`
    }
  </svg>
`;
