import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { hook } from '../core/hook';

/** Every picture of the interface by its key, as an image address. One not made yet is made when read. */
export const ICONS: Record<string, string> = {};

/**
 * Asks for a picture soon; true when it is on its way. The images that name it in `data-icon` are
 * filled then, so that no panel waits for its pictures.
 */
export const askIcon = hook((_key: string): boolean => false);

/** Stands for a picture until it comes, as large as the photographs, so that nothing moves then. */
export const BLANK =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128"/>';

/** The picture of a key for a template; nothing when there is none. */
export const ico = (key: string, cls = '') => {
  const image = askIcon(key) ? BLANK : ICONS[key];
  return image
    ? html`<img class=${`ico ${cls}`} data-icon=${key} src=${live(image)} alt="" draggable="false" />`
    : nothing;
};
