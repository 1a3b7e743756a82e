import './banner.css';
import { later } from '../core/later';
import { $, restartAnim } from '../core/page';
import { shown } from '../core/shown';

/** The big title in the middle; a new one replaces the one showing. */
export const banner = shown('banner', (title: string, sub = ''): void => {
  const box = $('banner');
  const top = $('bTitle');
  const below = $('bSub');
  if (!box || !top || !below) return;
  top.textContent = title;
  below.textContent = sub;
  restartAnim(box, 'show');
});

/** The big title is on the screen. */
export const bannerShows = (): boolean =>
  !!$('banner')
    ?.getAnimations()
    .some((a) => a.playState === 'running');

/** Shows the big title as soon as the one showing has gone. */
export const bannerWhenFree = shown('bannerWhenFree', (title: string, sub: string): void => {
  if (bannerShows()) later(0.4, () => bannerWhenFree(title, sub));
  else banner(title, sub);
});
