import { html } from 'lit-html';

/** Icon for buttons that play a video. */
export const OBRA_ICO_PLAY = html`
  <svg class="ad-play" viewBox="0 0 24 24" aria-hidden="true">
    <circle cx="12" cy="12" r="11" fill="#fff" />
    <path
      d="M9.4 6.9v10.2a1 1 0 0 0 1.5.8l8-5.1a1 1 0 0 0 0-1.6l-8-5.1a1 1 0 0 0-1.5.8z"
      fill="var(--leaf-deep)"
    />
  </svg>
`;

export const GIFT_ICON = html`
  <svg class="ad-gift" viewBox="0 0 24 24" aria-hidden="true" fill="currentColor">
    <path d="M3 8h8v4H3zM13 8h8v4h-8zM4 13.5h7V21H6a2 2 0 0 1-2-2zM13 13.5h7V19a2 2 0 0 1-2 2h-5z" />
    <path
      d="M12 7.5C9 7.5 6.4 6.6 6.4 4.7 6.4 2 10.8 2 12 7.5 13.2 2 17.6 2 17.6 4.7 17.6 6.6 15 7.5 12 7.500z"
      fill="none"
      stroke="currentColor"
      stroke-width="1.8"
    />
  </svg>
`;
