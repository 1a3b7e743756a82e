import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { hook } from '../core/hook';

/** Image URLs of all icons that are ready, by key. */
export const ICONS: Record<string, string> = {};

/**
 * Asks for an icon to be rendered soon, if it is still in the queue. Returns false if it isn't: it is ready, or doesn't
 * exist. Once rendered, the icon appears in all images that name it in `data-icon`, so panels can open before that.
 */
export const requestIcon = hook((_key: string): boolean => false);

/** Shown until an icon is ready. It has the same size, so that the layout doesn't change then. */
export const BLANK_ICON =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128"/>';

/** Returns the URL of an icon's image: a blank one until it is rendered, undefined if there is no such icon. */
export function iconUrl(key: string): string | undefined {
  const willBeRendered = requestIcon(key);
  return ICONS[key] ?? (willBeRendered ? BLANK_ICON : undefined);
}

/** Makes an image element that shows an icon, for use outside of templates. */
export function iconImage(key: string, className: string): HTMLImageElement {
  const image = new Image();
  image.className = className;
  image.alt = '';
  image.dataset.icon = key;
  image.src = iconUrl(key) ?? '';
  return image;
}

/** Returns an icon for use in a template, or nothing if there is no such icon. */
export const ico = (key: string, className = '') => {
  const imageUrl = iconUrl(key);
  return imageUrl
    ? html`<img class=${`ico ${className}`} data-icon=${key} src=${live(imageUrl)} alt="" draggable="false" />`
    : nothing;
};
