import './banner.css';
import { onLeaveFarm, runLater } from '../core/later';
import { $ } from '../core/page';
import { set } from '../core/set';
import { playerEffect } from '../core/shown';
import { isAreaFree, placeBox, showMessage } from '../page/says';

/** Seconds for which a title is shown, and between two checks whether there is room for it. */
const SHOW_TIME = 2.6;
const CHECK_INTERVAL = 0.3;

/** The title to be shown next. `off` cancels the check for room. */
const next = { title: '', sub: '', off: () => {} };

const box = $('banner');
if (box) placeBox(box, 'saysTop', 'banner');

function showNext(): void {
  const top = $('bTitle');
  const below = $('bSub');
  if (!box || !top || !below) return;
  next.off();
  if (!isAreaFree('saysTop', box)) {
    next.off = runLater(CHECK_INTERVAL, showNext);
    return;
  }
  top.textContent = next.title;
  below.textContent = next.sub;
  showMessage(box, SHOW_TIME);
}

/** Shows a big title. It waits while a panel is open, and replaces an earlier title that is shown or waits. */
export const banner = playerEffect('banner', (title: string, sub = ''): void => {
  set(next, { title, sub });
  showNext();
});

/** Titles that wait for the present one to disappear, in their order. */
const waiting: [title: string, sub: string][] = [];
const MAX_WAITING = 10;

function showWaitingTitle(): void {
  const [first] = waiting;
  if (first && isAreaFree('saysTop')) {
    waiting.shift();
    banner(...first);
  }
  if (waiting.length) runLater(CHECK_INTERVAL, showWaitingTitle);
}
onLeaveFarm(() => void waiting.splice(0));

/** Shows a big title as soon as the present one has disappeared. */
export const bannerWhenFree = playerEffect('bannerWhenFree', (title: string, sub: string): void => {
  if (waiting.length >= MAX_WAITING) return;
  waiting.push([title, sub]);
  if (waiting.length === 1) showWaitingTitle();
});
