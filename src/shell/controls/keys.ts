import { game } from '../../engine/core/game';
import { initAudio } from '../../engine/sound/audio';
import { closePanels } from '../../farm/page';

/** Groups of key listeners, in the order in which they receive a key. */
const PLACES = ['tutorial', 'fishing', 'creator', 'settings', 'menu', 'held', 'game'] as const;
export type KeyPlace = (typeof PLACES)[number];

/** Returns true to keep the key from all later listeners. */
type KeyListener = (e: KeyboardEvent) => boolean | undefined;

const chain = new Map<KeyPlace, KeyListener[]>(PLACES.map((place) => [place, []]));

/** Adds a key listener. Within a group, the first one added receives the key first. */
export const listenKeys = (place: KeyPlace, listener: KeyListener) =>
  void chain.get(place)?.push(listener);

const TEXT = 'input:not([type=range], [type=checkbox], [type=radio]), textarea, [contenteditable]';

/** True if the event comes from a text field. */
export const isTyping = (e: Event) => e.target instanceof Element && e.target.matches(TEXT);

/** Groups with text fields of their own: they also receive what is typed there. */
const WRITTEN_IN: ReadonlySet<KeyPlace> = new Set(['creator', 'settings', 'menu']);

/** Passes a pressed key to the listeners. What is typed in a text field never controls the game. */
export function pressKey(e: KeyboardEvent): void {
  initAudio();
  if (e.ctrlKey || e.metaKey || e.isComposing) return; // browser shortcuts, and input methods
  const typed = isTyping(e) && e.key !== 'Escape';
  for (const [place, listeners] of chain) {
    if (typed && !WRITTEN_IN.has(place)) continue;
    for (const listener of listeners) if (listener(e)) return;
  }
}

/** Returns a key's name in lower case, with or without Shift. */
export const nameOf = (e: KeyboardEvent) => e.key.toLowerCase();

/** Keys that already have a meaning during play: the first four walk, the digits select tools. */
const taken = new Set([...'wasd123456789']);

/** Reserves a key. Throws an error if it already has a meaning. */
function take(name: string) {
  if (taken.has(name)) throw new Error(`The key "${name}" has a meaning already.`);
  taken.add(name);
}

/** Calls `press` when the key is pressed during play; not again while it is held. */
export function onKey(name: string, press: () => void): void {
  take(name);
  listenKeys('game', (e) => {
    if (nameOf(e) !== name || e.repeat || game.state !== 'playing') return false;
    press();
    return true; // the panel that it opened must not receive it
  });
}

/** Makes a key open a panel and close it again. */
export function panelKey(name: string, isOpen: () => boolean, open: () => void): void {
  take(name);
  listenKeys('game', (e) => {
    if (nameOf(e) !== name || e.altKey || isTyping(e)) return false;
    // in other panels, Tab moves the focus
    if (game.state !== 'playing' && !isOpen()) return false;
    e.preventDefault();
    if (e.repeat) return true;
    if (isOpen()) closePanels();
    else open();
    return true;
  });
}
