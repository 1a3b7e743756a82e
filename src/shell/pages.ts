import './pages.css';
import { html, nothing } from 'lit-html';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { view } from '../engine/core/page';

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
  if (e.pointerType !== 'mouse') Object.assign(swipe, { id, x: e.clientX, y: e.clientY });
};

export function swipeEnd(e: PointerEvent): void {
  const { id } = swipe;
  swipe.id = '';
  const dx = e.clientX - swipe.x;
  const dy = e.clientY - swipe.y;
  if (id && Math.abs(dx) > 50 && Math.abs(dx) > 1.5 * Math.abs(dy)) turnPage(id, -Math.sign(dx));
}

// --- as many cards as fit ---

/** How many cards a page of a list holds, and for which list and window that was measured. */
const fits = new Map<string, { held: string; size: number }>();

/**
 * Cuts a list into pages that need no scrolling. How many cards fit is measured in the real layout:
 * they are drawn once all together, and `measurePages` then counts.
 */
export function fitPaged<T>(id: string, list: readonly T[]) {
  const held = [list.length, view.W, view.H, document.body.className].join();
  const fit = fits.get(id);
  const size = fit?.held === held ? fit.size : Math.max(1, list.length);
  return { ...paged(id, list, size), held };
}

/** Height of the line under a list, with the gap before it, in pixels. */
const LINE = 56;

/** Looks how many cards fit wherever that isn't known; true when something must be drawn again. */
export function measurePages(panel: Element): boolean {
  let again = false;
  for (const list of panel.querySelectorAll<HTMLElement>('[data-fit]')) {
    const { fit: id = '', held = '' } = list.dataset;
    if (fits.get(id)?.held === held || !list.clientHeight) continue;
    const look = getComputedStyle(list);
    const cols = look.gridTemplateColumns.split(' ').length;
    const gap = Number.parseFloat(look.rowGap) || 0;
    const edges = Number.parseFloat(look.paddingTop) + Number.parseFloat(look.paddingBottom);
    const tallest = Math.max(
      1,
      ...[...list.children].map((card) => (card as HTMLElement).offsetHeight),
    );
    const rowsIn = (high: number) => Math.floor((high - edges + gap + 1) / (tallest + gap));
    let rows = rowsIn(list.clientHeight);
    // the line that turns the pages takes its share as soon as there is a second one
    const lined = list.parentElement?.querySelector(':scope > :is(.board-foot, .page-line)');
    if (list.children.length > cols * rows && !lined) rows = rowsIn(list.clientHeight - LINE);
    fits.set(id, { held, size: cols * Math.max(1, rows) });
    again = true;
  }
  return again;
}
