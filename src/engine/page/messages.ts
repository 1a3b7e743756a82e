import './messages.css';
import { game } from '../core/game';
import { hook } from '../core/hook';
import { $, restartAnim } from '../core/page';

/**
 * The two areas of the screen for messages, by their element ids, and the boxes in each from top to bottom. Each area
 * is a column, so boxes never overlap. Boxes must not set their own position or z-index.
 */
const MESSAGE_AREAS = {
  /** at the top of the screen, below the first row of the HUD */
  saysTop: [
    'visBar', // on a visit to another player's farm
    'hudLines',
    'quest',
    'tutorial',
    'bossbar',
    'banner',
    'nivelUp',
    'missaoDone',
    'alertaPill', // alarm of the watchtower
    'toast',
    'cdAviso', // newly found item
    'chPrev', // new chat message
  ],
  /**
   * at the bottom of the screen; the last box is the hotbar with the tools. `zzBox` is about going to bed, `lotCard`
   * warns of an overcrowded animal house, `adCard` offers a video, `falaAnswers` has the answers in a conversation.
   */
  saysLow: ['toast', 'zzBox', 'fishPull', 'lotCard', 'adCard', 'falaAnswers', 'hotbar'],
} as const;

type MessageArea = keyof typeof MESSAGE_AREAS;

/**
 * CSS classes that the HUD has while certain messages are shown, so that `messages.css` can hide what is in their way.
 * Each class has the selector of its messages. (Older browsers don't support `:has()`.)
 */
const HUD_CLASSES = {
  'said-low': '#saysLow > :not(#hotbar, [hidden])',
  'said-top': '#saysTop > :not([hidden])',
  'said-title': '#saysTop > :is(#banner, #nivelUp, #missaoDone).says',
  'said-line': '#saysTop > #toast.says',
  'said-alarm': '#saysTop > :is(#alertaPill, .bossbar):not([hidden])',
};
const messageObserver = new MutationObserver(() => {
  for (const [name, selector] of Object.entries(HUD_CLASSES)) {
    $('hud')?.classList.toggle(name, document.querySelector(selector) !== null);
  }
});
for (const area of Object.keys(MESSAGE_AREAS)) {
  const column = $(area);
  const observedChanges = { subtree: true, childList: true, attributeFilter: ['hidden', 'class'] };
  if (column) messageObserver.observe(column, observedChanges);
}

/** Puts a box into its area, in the right order. It takes no space while it is hidden. */
export function placeBox<P extends MessageArea>(
  box: HTMLElement,
  area: P,
  boxName: (typeof MESSAGE_AREAS)[P][number],
): void {
  const boxNames: readonly string[] = MESSAGE_AREAS[area];
  box.style.order = `${boxNames.indexOf(boxName)}`;
  const column = $(area);
  if (box.parentElement !== column) column?.append(box);
}

/** The boxes that show a message now, each with the timer that hides it. */
const shownBoxTimers = new Map<HTMLElement, number>();

/** Called whenever a message appears or disappears. */
export const messagesChanged = hook((): void => {});

/** Shows a box for some seconds, or with 0 until `hideMessage` hides it. */
export function showMessage(box: HTMLElement, seconds = 0): void {
  window.clearTimeout(shownBoxTimers.get(box));
  const wasShown = shownBoxTimers.has(box);
  shownBoxTimers.set(box, seconds && window.setTimeout(hideMessage, 1000 * seconds, box));
  box.hidden = false;
  if (wasShown) restartAnim(box, 'says');
  else box.classList.add('says');
  messagesChanged();
}

export function hideMessage(box: HTMLElement): void {
  window.clearTimeout(shownBoxTimers.get(box));
  shownBoxTimers.delete(box);
  box.hidden = true;
  box.classList.remove('says');
  messagesChanged();
}

export const isMessageShown = (box: HTMLElement) => shownBoxTimers.has(box);

/**
 * Ids of boxes that other messages don't wait for, because they can be read at the same time: short messages, the
 * watchtower's alarm, newly found items and new chat messages.
 */
const NON_BLOCKING_BOXES = ['toast', 'alertaPill', 'cdAviso', 'chPrev'];

/**
 * True if a message may appear: no panel is open, and no other message is shown in that area ('screen': in any area).
 * `newMessageBox` is the box of the new message. Messages in `NON_BLOCKING_BOXES` don't count, unless the new message
 * is for one of these boxes, too.
 */
export const isMessageAreaFree = hook(
  (area: MessageArea | 'screen', newMessageBox?: HTMLElement): boolean => {
    if (game.state === 'panel') return false;
    for (const box of shownBoxTimers.keys()) {
      const isInArea = area === 'screen' || box.parentElement?.id === area;
      const isBlocking =
        !NON_BLOCKING_BOXES.includes(box.id) ||
        (newMessageBox && NON_BLOCKING_BOXES.includes(newMessageBox.id));
      if (isInArea && box !== newMessageBox && isBlocking) return false;
    }
    return true;
  },
);
