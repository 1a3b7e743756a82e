import { html, type TemplateResult } from 'lit-html';

const strokeIcon = (strokeWidth: number, path: string) => html`
  <svg class="h2-ico" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width=${strokeWidth}
    stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d=${path} /></svg>
`;

/** Icons in a single colour, by the id of their button. They belong to the interface's newer look (see `H2`). */
export const LINE_ICONS: Record<string, TemplateResult> = {
  mRun: html`
    <svg class="h2-ico" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2.7"
      stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
      <circle cx="15.2" cy="4" r="1.5" fill="currentColor" />
      <path d="m6 9.5 3.6-2.3 3.9 1.3-2.3 5 3.6 2.9-.7 4.6M11 14l-2 4.2-4.6.4M13.5 8.5l2 3 3.5.4" />
    </svg>
  `,
  mZoom: strokeIcon(
    2.3,
    'M15.5 15.5 21 21M10.5 17.5a7 7 0 1 0 0-14 7 7 0 0 0 0 14M7.8 10.5h5.4M10.5 7.8v5.4',
  ),
  buildHud: html`
    <svg class="h2-ico" viewBox="0 0 24 24" aria-hidden="true">
      <path
        d="M7.5 3.5h7c2.6 0 4 1.3 4.6 3.7l-3.1-.6v1.6a.8.8 0 0 1-.8.8H14v11a1.4 1.4 0 0 1-1.4 1.4h-1.2A1.4 1.4 0 0 1 10 20V9H7.5a.8.8 0 0 1-.8-.8V4.3a.8.8 0 0 1 .8-.8Z"
        fill="currentColor"
        transform="rotate(45 12 12)"
      />
    </svg>
  `,
  bagHud: strokeIcon(
    2.2,
    'M9 6V5a3 3 0 0 1 6 0v1M5 11.5A5.5 5.5 0 0 1 10.5 6h3a5.5 5.5 0 0 1 5.5 5.5V19a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2ZM8.5 21v-5.5a1 1 0 0 1 1-1h5a1 1 0 0 1 1 1V21M9.5 10.5h5',
  ),
  mapBtn: strokeIcon(
    2.3,
    'm3.5 6.5 5.5-2.5 6 2.5 5.5-2.5v13.5L15 20l-6-2.5L3.5 20ZM9 4v13.5M15 6.5V20',
  ),
  h2Menu: strokeIcon(2.8, 'M4.5 6.5h15M4.5 12h15M4.5 17.5h15'),
};
