import './pages.css';
import { html, nothing } from 'lit-html';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { view } from '../engine/core/page';
import { set } from '../engine/core/set';

/** The page that each list shows, from 0; remembered while the page of the browser lives. */
export const pager: Record<string, number> = {};

/** Draws what is open anew, after a page has been turned. */
export const pageTurned = hook((): void => {});

export function turnPage(id: string, by: number): void {
  pager[id] = (pager[id] ?? 0) + by;
  pageTurned();
}

/** The part of a list that its present page shows, and the arrows that turn it. */
export function paged<T>(id: string, list: readonly T[], size: number) {
  const pages = Math.max(1, Math.ceil(list.length / size));
  const page = clamp(pager[id] ?? 0, 0, pages - 1);
  pager[id] = page;
  return { items: list.slice(page * size, (page + 1) * size), page, pages };
}

/** The line under a list; nothing while one page holds it all. */
export function pageLine(id: string, { page, pages }: { page: number; pages: number }) {
  if (pages < 2) return nothing;
  return html`
    <nav class="page-line">
      <button aria-label="Página anterior" ?disabled=${page < 1} @click=${() => turnPage(id, -1)}>‹</button>
      <span>Página <b>${page + 1}</b> de ${pages}</span>
      <button aria-label="Próxima página" ?disabled=${page + 1 >= pages} @click=${() => turnPage(id, 1)}>›</button>
    </nav>
  `;
}

// --- a finger that swipes ---

const swipe = { id: '', x: 0, y: 0 };

/** Lets a finger turn the pages of a list: spread over the element that holds its cards. */
export const swipeStart = (id: string) => (e: PointerEvent) => {
  if (e.pointerType !== 'mouse') set(swipe, { id, x: e.clientX, y: e.clientY });
};

export function swipeEnd(e: PointerEvent): void {
  const { id } = swipe;
  swipe.id = '';
  const dx = e.clientX - swipe.x;
  const dy = e.clientY - swipe.y;
  if (id && Math.abs(dx) > 50 && Math.abs(dx) > 1.5 * Math.abs(dy)) turnPage(id, -Math.sign(dx));
}

// --- as many cards as fit ---

/** The card that each page of a list begins with, and for which list and window that was measured. */
const fits = new Map<string, { held: string; cols: number; starts: readonly number[] }>();

/**
 * Cuts a list into pages that need no scrolling. How many cards fit is measured in the real layout:
 * they are drawn once all together, and `measurePages` then counts.
 */
export function fitPaged<T>(id: string, list: readonly T[]) {
  const held = [list.length, view.W, view.H, document.body.className].join();
  const fit = fits.get(id);
  if (fit?.held === held) {
    const { starts } = fit;
    const page = clamp(pager[id] ?? 0, 0, starts.length - 1);
    pager[id] = page;
    return { items: list.slice(starts[page], starts[page + 1]), page, pages: starts.length, held };
  }
  const { [id]: wanted = 0 } = pager;
  const all = paged(id, list, Math.max(1, list.length));
  pager[id] = wanted; // he stays where he was
  return { ...all, held };
}

/** Height of the line under a list, with the gap before it, in pixels. */
const LINE = 56;
/** By how many pixels a page may outgrow its list unseen: the room under the last row. */
const GROWN = 8;

/** The row that each page begins with, when every page takes what fits into a height, in pixels. */
function firstRows(high: readonly number[], room: number): number[] {
  const first = [0];
  let left = room + 1;
  high.forEach((h, row) => {
    if (h > left && row > (first.at(-1) ?? 0)) {
      first.push(row);
      left = room + 1;
    }
    left -= h;
  });
  return first;
}

/** Looks how many cards fit wherever that isn't known; true when something must be drawn again. */
export function measurePages(panel: Element): boolean {
  let again = false;
  for (const list of panel.querySelectorAll<HTMLElement>('[data-fit]')) {
    const { fit: id = '', held = '' } = list.dataset;
    const fit = fits.get(id);
    if (!list.clientHeight) continue;
    if (fit?.held === held) {
      // a card has grown since, with what it lacks: all of them are measured anew
      const oneRow = list.childElementCount <= fit.cols;
      if (oneRow || list.scrollHeight - list.clientHeight < GROWN) continue;
      fits.delete(id);
      again = true;
      continue;
    }
    const look = getComputedStyle(list);
    const cols = look.gridTemplateColumns.split(' ').length;
    const gap = Number.parseFloat(look.rowGap) || 0;
    const edges = Number.parseFloat(look.paddingTop) + Number.parseFloat(look.paddingBottom);
    const high: number[] = [];
    [...list.children].forEach((card, i) => {
      const row = Math.floor(i / cols);
      high[row] = Math.max(high[row] ?? 0, (card as HTMLElement).offsetHeight + gap);
    });
    const room = list.clientHeight - edges + gap;
    let first = firstRows(high, room);
    // the line that turns the pages takes its share as soon as there is a second one
    const lined = list.parentElement?.querySelector(':scope > :is(.board-foot, .page-line)');
    if (first.length > 1 && !lined) first = firstRows(high, room - LINE);
    fits.set(id, { held, cols, starts: first.map((row) => row * cols) });
    again = true;
  }
  return again;
}
