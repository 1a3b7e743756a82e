import { html } from 'lit-html';

/** Icon for moving: four arrows that point outwards. */
export const moveIcon = html`
  <svg class="h2-ico" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2.3"
    stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
    <path d="M12 3v18M3 12h18M9 5.8 12 3l3 2.8M9 18.2l3 2.8 3-2.8M5.8 9 3 12l2.8 3M18.2 9l2.8 3-2.8 3" />
  </svg>
`;

/** Icon for storing something: a box. */
export const storageIcon = html`
  <svg viewBox="0 0 24 24" aria-hidden="true" stroke="#7a4a26" stroke-width="1.6" stroke-linejoin="round">
    <path d="M3 8.2 12 4l9 4.2v9L12 21.5l-9-4.3Z" fill="#d9a15f" />
    <path d="m3 8.2 9 4.2 9-4.2L12 4Z" fill="#f2c88a" />
    <path d="M12 12.4v9M7.3 6.3l9 4.2v3.4" fill="none" />
  </svg>
`;
