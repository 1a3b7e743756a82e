import { html, svg } from 'lit-html';

const icon = (drawing: unknown, size = 24) => html`
  <svg viewBox="0 0 24 24" width=${size} height=${size} fill="none" stroke="currentColor"
    stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${drawing}</svg>
`;

const eyeShape = svg`<path d="M2.5 12S6 5.5 12 5.5 21.5 12 21.5 12 18 18.5 12 18.5 2.5 12 2.5 12Z" /><circle cx="12" cy="12" r="3" />`;

export const eyeIcon = icon(eyeShape);
export const crossedEyeIcon = icon(svg`${eyeShape}<path d="m4 20 16-16" />`);

/** Icon of a private server. */
export const lockIcon = icon(
  svg`<rect x="5" y="11" width="14" height="9" rx="2.5" /><path d="M8 11V8a4 4 0 0 1 8 0v3" />`,
  22,
);
/** Icon of a public server. */
export const globeIcon = icon(
  svg`<circle cx="12" cy="12" r="8.5" /><path d="M3.5 12h17M12 3.5c5 5 5 12 0 17-5-5-5-12 0-17Z" />`,
  22,
);

export const peopleIcon = icon(
  svg`<circle cx="9" cy="8" r="3.5" /><path d="M3 19c0-4 3-5.500 6-5.500s6 1.500 6 5.500M16 5a3.500 3.500 0 0 1 0 6.500M18 14c2 .6 3 2.200 3 5" />`,
  18,
);

/** Picture of an account that has no portrait yet. */
export const defaultPortrait = html`
  <svg viewBox="0 0 48 48" width="44" height="44" aria-hidden="true">
    <circle cx="24" cy="18" r="9" fill="#c99058" />
    <path d="M7 46c1-12 8-17 17-17s16 5 17 17Z" fill="#c99058" />
  </svg>
`;
