import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { hook } from '../core/hook';

/** Image addresses of all icons that are ready, by key. */
export const ICONS: Record<string, string> = {};

/**
 * Asks for an icon. Returns true if it will be rendered soon: then the images that name it in `data-icon` are filled,
 * so no panel has to wait for its icons.
 */
export const askIcon = hook((_key: string): boolean => false);

/** Shown until an icon is ready. It has the same size, so that the layout doesn't change then. */
export const BLANK_ICON =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128"/>';

/** Returns an icon's image address: that of a blank image until it is rendered, undefined if there is no such icon. */
export function iconNow(key: string): string | undefined {
  const isComing = askIcon(key);
  return ICONS[key] ?? (isComing ? BLANK_ICON : undefined);
}

/** Makes an image element that shows an icon, for use outside of templates. */
export function iconImage(key: string, className: string): HTMLImageElement {
  const image = new Image();
  image.className = className;
  image.alt = '';
  image.dataset.icon = key;
  image.src = iconNow(key) ?? '';
  return image;
}

/** Returns an icon for use in a template, or nothing if there is no such icon. */
export const ico = (key: string, className = '') => {
  const image = iconNow(key);
  return image
    ? html`<img class=${`ico ${className}`} data-icon=${key} src=${live(image)} alt="" draggable="false" />`
    : nothing;
};
