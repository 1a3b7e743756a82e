import './banner.css';
import { later, whenLeaving } from '../core/later';
import { $ } from '../core/page';
import { set } from '../core/set';
import { shown } from '../core/shown';
import { placeFree, speak, stand } from '../page/says';

/** Seconds for which a title shows, and between two looks at whether there is room for it. */
const SHOWS = 2.6;
const AGAIN = 0.3;

/** The title that comes next. */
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

/** The big title. It waits for an open window and takes the place of an older one, showing or waiting. */
export const banner = shown('banner', (title: string, sub = ''): void => {
  set(next, { title, sub });
  show();
});

/** Titles that wait for their turn, the first to come first. */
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

/** Shows the big title as soon as the one showing has gone. */
export const bannerWhenFree = shown('bannerWhenFree', (title: string, sub: string): void => {
  if (waiting.length >= MOST) return;
  waiting.push([title, sub]);
  if (waiting.length === 1) nextTitle();
});
