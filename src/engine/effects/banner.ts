import './banner.css';
import { later, whenLeaving } from '../core/later';
import { $ } from '../core/page';
import { set } from '../core/set';
import { shown } from '../core/shown';
import { placeFree, speak, stand } from '../page/says';

/** Seconds for which a title is shown, and between two checks whether there is room for it. */
const SHOWS = 2.6;
const AGAIN = 0.3;

/** The title to be shown next. `off` cancels the check for room. */
const next = { title: '', sub: '', off: () => {} };

const box = $('banner');
if (box) stand(box, 'saysTop', 'banner');

function show(): void {
  const top = $('bTitle');
  const below = $('bSub');
  if (!box || !top || !below) return;
  next.off();
  if (!placeFree('saysTop', box)) {
    next.off = later(AGAIN, show);
    return;
  }
  top.textContent = next.title;
  below.textContent = next.sub;
  speak(box, SHOWS);
}

/** Shows a big title. It waits while a panel is open, and replaces an earlier title that is shown or waits. */
export const banner = shown('banner', (title: string, sub = ''): void => {
  set(next, { title, sub });
  show();
});

/** Titles that wait for the present one to disappear, in their order. */
const waiting: [title: string, sub: string][] = [];
const MOST = 10;

function nextTitle(): void {
  const [first] = waiting;
  if (first && placeFree('saysTop')) {
    waiting.shift();
    banner(...first);
  }
  if (waiting.length) later(AGAIN, nextTitle);
}
whenLeaving(() => void waiting.splice(0));

/** Shows a big title as soon as the present one has disappeared. */
export const bannerWhenFree = shown('bannerWhenFree', (title: string, sub: string): void => {
  if (waiting.length >= MOST) return;
  waiting.push([title, sub]);
  if (waiting.length === 1) nextTitle();
});
