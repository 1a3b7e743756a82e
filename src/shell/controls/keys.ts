import { game } from '../../engine/core/game';
import { initAudio } from '../../engine/sound/audio';
import { closePanels } from '../../farm/page';

/** Who hears a key first, down to the game itself. */
const PLACES = ['tutorial', 'fishing', 'creator', 'settings', 'menu', 'held', 'game'] as const;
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

/** These have text fields of their own. */
const WRITTEN_IN: ReadonlySet<KeyPlace> = new Set(['creator', 'settings', 'menu']);

/** Hands a pressed key down the chain. What is typed in a text field never plays the game. */
export function pressKey(e: KeyboardEvent): void {
  initAudio();
  if (e.ctrlKey || e.metaKey || e.isComposing) return; // the browser's own, or an input method's
  const typed = isTyping(e) && e.key !== 'Escape';
  for (const [place, listeners] of chain) {
    if (typed && !WRITTEN_IN.has(place)) continue;
    for (const listener of listeners) if (listener(e)) return;
  }
}

/** The name of a key: with Shift held, too. */
export const nameOf = (e: KeyboardEvent) => e.key.toLowerCase();

/** The keys that mean something in play: with the first ones he walks and takes a tool in hand. */
const taken = new Set([...'wasd123456789']);

function take(name: string) {
  if (taken.has(name)) throw new Error(`The key "${name}" has a meaning already.`);
  taken.add(name);
}

/** Gives a key its meaning in play, once for each press. */
export function onKey(name: string, press: () => void): void {
  take(name);
  listenKeys('game', (e) => {
    if (nameOf(e) !== name || e.repeat || game.state !== 'playing') return false;
    press();
    return true; // what it has opened must not hear it
  });
}

/** Lets a key open a panel and close it again. */
export function panelKey(name: string, isOpen: () => boolean, open: () => void): void {
  take(name);
  listenKeys('game', (e) => {
    if (nameOf(e) !== name || e.altKey || isTyping(e)) return false;
    // in other panels Tab goes from button to button
    if (game.state !== 'playing' && !isOpen()) return false;
    e.preventDefault();
    if (e.repeat) return true;
    if (isOpen()) closePanels();
    else open();
    return true;
  });
}
