import { html } from 'lit-html';

/** Four arrows that point away from one another. */
export const moveArt = html`
  <svg class="h2-ico" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2.3"
    stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
    <path d="M12 3v18M3 12h18M9 5.8 12 3l3 2.8M9 18.2l3 2.8 3-2.8M5.8 9 3 12l2.8 3M18.2 9l2.8 3-2.8 3" />
  </svg>
`;
