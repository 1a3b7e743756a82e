import './pages.css';
import { html, nothing } from 'lit-html';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { view } from '../engine/core/page';
import { set } from '../engine/core/set';

/** Current page of each list, from 0; kept until the browser page is closed. */
export const pager: Record<string, number> = {};

/** Redraws the open panel after a page was turned. */
export const redrawOpenPanel = hook((): void => {});

export function turnPage(id: string, by: number): void {
  pager[id] = (pager[id] ?? 0) + by;
  redrawOpenPanel();
}

/** Returns the items on the current page of a list, and the number of pages. */
export function paged<T>(id: string, list: readonly T[], size: number) {
  const pages = Math.max(1, Math.ceil(list.length / size));
  const page = clamp(pager[id] ?? 0, 0, pages - 1);
  pager[id] = page;
  return { items: list.slice(page * size, (page + 1) * size), page, pages };
}

/** Returns the buttons that turn a list's pages; nothing if there is only one. */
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

// --- swiping ---

const swipe = { id: '', x: 0, y: 0 };

/** Lets a swipe turn the pages of a list: `pointerdown` handler for the element that holds its cards. */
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

/** First card of each page, and the state of list and window for which that was measured. */
const measuredPages = new Map<string, { held: string; cols: number; starts: readonly number[] }>();

/**
 * Divides a list into pages that need no scrolling. At first it returns all cards: `measurePages` then measures in the
 * real layout how many fit.
 */
export function fitPaged<T>(id: string, list: readonly T[]) {
  const held = [list.length, view.W, view.H, document.body.className].join();
  const fit = measuredPages.get(id);
  if (fit?.held === held) {
    const { starts } = fit;
    const page = clamp(pager[id] ?? 0, 0, starts.length - 1);
    pager[id] = page;
    return { items: list.slice(starts[page], starts[page + 1]), page, pages: starts.length, held };
  }
  const { [id]: wanted = 0 } = pager;
  const all = paged(id, list, Math.max(1, list.length));
  pager[id] = wanted; // keeps the current page, which `paged` has reset
  return { ...all, held };
}

/** Height of the page buttons under a list, including the gap above, in pixels. */
const PAGE_LINE_HEIGHT = 56;
/** Pixels by which the cards may outgrow their list unnoticed: the space under the last row. */
const MAX_OVERFLOW = 8;

/** Returns the first row of each page, if a page takes as many rows as fit into `room` pixels. */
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

/**
 * Measures how many cards fit, in each list for which that isn't known. Returns true if something must be drawn again.
 */
export function measurePages(panel: Element): boolean {
  let again = false;
  for (const list of panel.querySelectorAll<HTMLElement>('[data-fit]')) {
    const { fit: id = '', held = '' } = list.dataset;
    const fit = measuredPages.get(id);
    if (!list.clientHeight) continue;
    if (fit?.held === held) {
      // a card has grown since, because it lists missing materials: measure all cards again
      const oneRow = list.childElementCount <= fit.cols;
      if (oneRow || list.scrollHeight - list.clientHeight < MAX_OVERFLOW) continue;
      measuredPages.delete(id);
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
    // with several pages, the buttons that turn them need room, too
    const lined = list.parentElement?.querySelector(':scope > :is(.board-foot, .page-line)');
    if (first.length > 1 && !lined) first = firstRows(high, room - PAGE_LINE_HEIGHT);
    measuredPages.set(id, { held, cols, starts: first.map((row) => row * cols) });
    again = true;
  }
  return again;
}
