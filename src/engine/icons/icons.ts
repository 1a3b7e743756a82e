import { html, nothing } from 'lit-html';

/** Every picture of the interface by its key, as an image address. */
export const ICONS: Record<string, string> = {};

/** The picture of a key for a template; nothing when there is none. */
export const ico = (key: string, cls = '') =>
  ICONS[key]
    ? html`<img class=${`ico ${cls}`} src=${ICONS[key]} alt="" draggable="false" />`
    : nothing;
