import { game } from '../../engine/core/game';
import { initAudio } from '../../engine/sound/audio';
import { closePanels } from '../../farm/page';

/** Groups of key listeners, in the order in which they receive a key. */
const LISTENER_GROUPS = ['window', 'tutorial', 'fishing', 'menu', 'held', 'game'] as const;
export type KeyGroup = (typeof LISTENER_GROUPS)[number];

/** Listener for pressed keys. Returns true to keep the key from all later listeners. */
type KeyListener = (e: KeyboardEvent) => boolean | undefined;

const listenersByGroup = new Map<KeyGroup, KeyListener[]>(
  LISTENER_GROUPS.map((group) => [group, []]),
);

/** Adds a key listener. Within a group, the first one added receives the key first. */
export const addKeyListener = (group: KeyGroup, listener: KeyListener) =>
  void listenersByGroup.get(group)?.push(listener);

const TEXT_FIELDS =
  'input:not([type=range], [type=checkbox], [type=radio]), textarea, [contenteditable]';

/** True if the event comes from a text field. */
export const isTyping = (e: Event) => e.target instanceof Element && e.target.matches(TEXT_FIELDS);

/** Groups whose pages contain text fields: their listeners also receive the keys that are typed there. */
const GROUPS_WITH_TEXT_FIELDS: ReadonlySet<KeyGroup> = new Set(['window', 'menu']);

/** Passes a pressed key to the listeners. What is typed in a text field never controls the game. */
export function passKeyToListeners(e: KeyboardEvent): void {
  initAudio();
  if (e.ctrlKey || e.metaKey || e.isComposing) return; // browser shortcuts, and text that is still being composed, as in Japanese
  const isTyped = isTyping(e) && e.key !== 'Escape';
  for (const [group, listeners] of listenersByGroup) {
    if (isTyped && !GROUPS_WITH_TEXT_FIELDS.has(group)) continue;
    for (const listener of listeners) if (listener(e)) return;
  }
}

/** Returns a key's name in lower case, so that Shift makes no difference for letters. */
export const keyName = (e: KeyboardEvent) => e.key.toLowerCase();

/** Keys that already have a meaning during play: the first four walk, the digits select tools. */
const reservedKeys = new Set([...'wasd123456789']);

/** Reserves a key. Throws an error if it already has a meaning. */
function reserveKey(name: string) {
  if (reservedKeys.has(name)) throw new Error(`The key "${name}" has a meaning already.`);
  reservedKeys.add(name);
}

/** Calls `action` when the key is pressed during play; not again while it is held. */
export function onKey(name: string, action: () => void): void {
  reserveKey(name);
  addKeyListener('game', (e) => {
    if (keyName(e) !== name || e.repeat || game.state !== 'playing') return false;
    action();
    return true; // a panel that the action has opened must not receive the key
  });
}

/** Makes a key open a panel and close it again. */
export function bindPanelKey(name: string, isOpen: () => boolean, openPanel: () => void): void {
  reserveKey(name);
  addKeyListener('game', (e) => {
    if (keyName(e) !== name || e.altKey || isTyping(e)) return false;
    // in other panels, Tab moves the focus
    if (game.state !== 'playing' && !isOpen()) return false;
    e.preventDefault();
    if (e.repeat) return true;
    if (isOpen()) closePanels();
    else openPanel();
    return true;
  });
}
