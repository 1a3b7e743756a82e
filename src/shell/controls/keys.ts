import { initAudio } from '../../engine/sound/audio';

/** Who hears a key first, down to the game itself. */
const PLACES = ['tutorial', 'fishing', 'creator', 'settings', 'menu', 'game'] as const;
export type KeyPlace = (typeof PLACES)[number];

/** Answers true when the key must go no further. */
type KeyListener = (e: KeyboardEvent) => boolean | undefined;

const chain = new Map<KeyPlace, KeyListener[]>(PLACES.map((place) => [place, []]));

/** Joins the one chain through which every key goes; within a place, who came first hears it first. */
export const listenKeys = (place: KeyPlace, listener: KeyListener) =>
  void chain.get(place)?.push(listener);

const TEXT = 'input:not([type=range], [type=checkbox], [type=radio]), textarea, [contenteditable]';

/** Whether the key writes into a text field. */
export const isTyping = (e: Event) => e.target instanceof Element && e.target.matches(TEXT);

/** Hands a pressed key down the chain. What is typed in a text field never plays the game. */
export function pressKey(e: KeyboardEvent): void {
  initAudio();
  if (e.ctrlKey || e.metaKey) return; // the browser's own
  for (const [place, listeners] of chain) {
    if (place === 'game' && isTyping(e) && e.key !== 'Escape') return;
    for (const listener of listeners) if (listener(e)) return;
  }
}
