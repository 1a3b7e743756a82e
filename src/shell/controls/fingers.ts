/** How far a finger may slip in a tap, in pixels; beyond it, it has scrolled or dragged. */
const SLIP = 14;

/** Lets an element follow a pointer that leaves it; one that isn't there, as in a script, needs none. */
export function follow(element: Element, pointer: number): void {
  try {
    element.setPointerCapture(pointer);
  } catch {
    // then it follows as long as the pointer stays over it
  }
}

/** Several fingers are, or were, on the glass since it was last free. */
let several = false;
/** Where each of them came down. */
const downs = new Map<number, Touch>();

/**
 * Browsers click for one finger only. While a thumb holds the stick, the others click here what
 * they tap: places of the hotbar, the backpack, what stands in a panel.
 */
export function clickWithEveryFinger(): void {
  const on = (type: 'touchstart' | 'touchend' | 'touchcancel', heard: (e: TouchEvent) => void) =>
    window.addEventListener(type, heard, { capture: true, passive: type !== 'touchend' });
  on('touchstart', (e) => {
    several ||= e.touches.length > 1;
    for (const finger of e.changedTouches) downs.set(finger.identifier, finger);
  });
  on('touchend', (e) => {
    if (several) for (const finger of e.changedTouches) tap(e, finger);
    forget(e);
  });
  on('touchcancel', forget);
}

function forget({ touches, changedTouches }: TouchEvent) {
  for (const { identifier } of changedTouches) downs.delete(identifier);
  several &&= touches.length > 0;
}

function tap(e: TouchEvent, { identifier, target, clientX, clientY }: Touch) {
  const down = downs.get(identifier);
  if (!down || Math.hypot(clientX - down.clientX, clientY - down.clientY) > SLIP) return;
  if (!(target instanceof Element) || target.closest('#mobile')) return; // thumbs act as they come down
  const pressed = target.closest('button') ?? target;
  if (!pressed.contains(document.elementFromPoint(clientX, clientY))) return;
  if (e.cancelable) e.preventDefault(); // should the browser mean to click after all
  if (!(pressed instanceof HTMLElement) || pressed.matches(':disabled')) return;
  // `click()` would pass for the game's own press, which no guard against double presses stops
  const click = { bubbles: true, cancelable: true, composed: true, detail: 1, clientX, clientY };
  pressed.dispatchEvent(new MouseEvent('click', click));
}
