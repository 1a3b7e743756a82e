import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { hook } from '../core/hook';

/** The pictures of the interface that are made, by their keys, as image addresses. */
export const ICONS: Record<string, string> = {};

/**
 * Asks for a picture soon; true when it is on its way. The images that name it in `data-icon` are
 * filled then, so that no panel waits for its pictures.
 */
export const askIcon = hook((_key: string): boolean => false);

/** Stands for a picture until it comes, as large as the photographs, so that nothing moves then. */
export const BLANK =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128"/>';

/** What an image that names the key in `data-icon` shows now; nothing when there is no such picture. */
export function iconNow(key: string): string | undefined {
  const coming = askIcon(key);
  return ICONS[key] ?? (coming ? BLANK : undefined);
}

/** An image of its own, outside the templates, that shows a picture. */
export function iconImage(key: string, cls: string): HTMLImageElement {
  const image = new Image();
  image.className = cls;
  image.alt = '';
  image.dataset.icon = key;
  image.src = iconNow(key) ?? '';
  return image;
}

/** The picture of a key for a template; nothing when there is none. */
export const ico = (key: string, cls = '') => {
  const image = iconNow(key);
  return image
    ? html`<img class=${`ico ${cls}`} data-icon=${key} src=${live(image)} alt="" draggable="false" />`
    : nothing;
};
