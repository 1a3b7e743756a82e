import './says.css';
import { game } from '../core/game';
import { hook } from '../core/hook';
import { $, restartAnim } from '../core/page';

/**
 * The two areas of the screen for messages, and the boxes in each from top to bottom. Each area is a column, so that
 * boxes never overlap. A box in it has neither a position nor a z-index of its own.
 */
const MESSAGE_AREAS = {
  /** below the top row */
  saysTop: [
    'visBar',
    'hudLines',
    'quest',
    'tutorial',
    'bossbar',
    'banner',
    'nivelUp',
    'missaoDone',
    'alertaPill',
    'toast',
    'cdAviso',
    'chPrev',
  ],
  /** above the tools */
  saysLow: ['toast', 'zzBox', 'fishPull', 'lotCard', 'adCard', 'falaAnswers', 'hotbar'],
} as const;

type MessageArea = keyof typeof MESSAGE_AREAS;

/** Classes of the HUD, each set while its selector matches a message. (Older browsers don't support `:has()`.) */
const HUD_CLASSES = {
  'said-low': '#saysLow > :not(#hotbar, [hidden])',
  'said-top': '#saysTop > :not([hidden])',
  'said-title': '#saysTop > :is(#banner, #nivelUp, #missaoDone).says',
  'said-line': '#saysTop > #toast.says',
  'said-alarm': '#saysTop > :is(#alertaPill, .bossbar):not([hidden])',
};
const changes = new MutationObserver(() => {
  for (const [name, who] of Object.entries(HUD_CLASSES)) {
    $('hud')?.classList.toggle(name, document.querySelector(who) !== null);
  }
});
for (const place of Object.keys(MESSAGE_AREAS)) {
  const column = $(place);
  const any = { subtree: true, childList: true, attributeFilter: ['hidden', 'class'] };
  if (column) changes.observe(column, any);
}

/** Puts a box into its area, in the right order. It takes no space while it is hidden. */
export function placeBox<P extends MessageArea>(
  box: HTMLElement,
  place: P,
  name: (typeof MESSAGE_AREAS)[P][number],
): void {
  const names: readonly string[] = MESSAGE_AREAS[place];
  box.style.order = `${names.indexOf(name)}`;
  const column = $(place);
  if (box.parentElement !== column) column?.append(box);
}

/** The boxes that show a message now, each with the timer that hides it. */
const shownBoxes = new Map<HTMLElement, number>();

/** Runs whenever a message appears or disappears. */
export const messagesChanged = hook((): void => {});

/** Shows a box for so many seconds, or until `hideMessage` hides it. */
export function showMessage(box: HTMLElement, seconds = 0): void {
  window.clearTimeout(shownBoxes.get(box));
  const again = shownBoxes.has(box);
  shownBoxes.set(box, seconds && window.setTimeout(hideMessage, 1000 * seconds, box));
  box.hidden = false;
  if (again) restartAnim(box, 'says');
  else box.classList.add('says');
  messagesChanged();
}

export function hideMessage(box: HTMLElement): void {
  window.clearTimeout(shownBoxes.get(box));
  shownBoxes.delete(box);
  box.hidden = true;
  box.classList.remove('says');
  messagesChanged();
}

export const isMessageShown = (box: HTMLElement) => shownBoxes.has(box);

/** Ids of boxes that other messages don't wait for: they can be read at the same time. */
const NON_BLOCKING = ['toast', 'alertaPill', 'cdAviso', 'chPrev'];

/**
 * True if a message may appear: no panel is open, and no other message is in that area, or on the whole screen. `me` is
 * the box that asks. A box in `NON_BLOCKING` only keeps others of its kind waiting.
 */
export const isAreaFree = hook((place: MessageArea | 'screen', me?: HTMLElement): boolean => {
  if (game.state === 'panel') return false;
  for (const box of shownBoxes.keys()) {
    const there = place === 'screen' || box.parentElement?.id === place;
    const counts = !NON_BLOCKING.includes(box.id) || (me && NON_BLOCKING.includes(me.id));
    if (there && box !== me && counts) return false;
  }
  return true;
});
