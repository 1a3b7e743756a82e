/** Distance in pixels that a finger may move in a tap; beyond it, it has scrolled or dragged. */
const MAX_TAP_MOVE = 14;
/** Milliseconds after a quick drag in which browsers may ignore the next tap. */
const IGNORED_TAP_TIME = 2000;

/**
 * Captures a pointer, so that the element receives its events outside, too. Pointers that don't exist, as in scripted
 * events, are ignored.
 */
export function capturePointer(element: Element, pointerId: number): void {
  try {
    element.setPointerCapture(pointerId);
  } catch {
    // the element then receives events only while the pointer is over it
  }
}

/** Whether browsers may send no clicks for taps, until no finger is on the screen. */
let needsClicks = false;
/** Until when browsers may ignore the next tap, as the last touch was a drag; 0 if it wasn't, or if it scrolled. */
let ignoredTapEnd = 0;
/** Where each finger touched the screen, by its identifier, and whether it may still be a tap. */
const touchStarts = new Map<number, { x: number; y: number; mayBeTap: boolean }>();

/**
 * Sends the clicks that browsers leave out:
 * - for taps while another finger is down, such as on the hotbar while a thumb holds the stick;
 * - for the tap after a quick drag, such as with the stick: browsers take the drag for scrolling that the tap stops.
 */
export function sendMissingClicks(): void {
  const listen = (
    type: 'touchstart' | 'touchmove' | 'touchend' | 'touchcancel',
    listener: (e: TouchEvent) => void,
  ) => window.addEventListener(type, listener, { capture: true, passive: type !== 'touchend' });
  listen('touchstart', (e) => {
    needsClicks ||= e.touches.length > 1 || e.timeStamp < ignoredTapEnd;
    ignoredTapEnd = 0;
    // keep copies: Safari moves a finger's `Touch` object instead of creating another
    for (const { identifier, clientX: x, clientY: y } of e.changedTouches)
      touchStarts.set(identifier, { x, y, mayBeTap: true });
  });
  listen('touchmove', (e) => {
    for (const { identifier, clientX, clientY } of e.changedTouches) {
      const touchStart = touchStarts.get(identifier);
      if (!touchStart) continue;
      // even if the finger seems not to have moved: it may have come back, and slow devices report only its last place
      ignoredTapEnd = e.timeStamp + IGNORED_TAP_TIME;
      touchStart.mayBeTap &&=
        Math.hypot(clientX - touchStart.x, clientY - touchStart.y) <= MAX_TAP_MOVE;
    }
  });
  listen('touchend', (e) => {
    for (const finger of e.changedTouches) {
      if (needsClicks && touchStarts.get(finger.identifier)?.mayBeTap) sendClick(e, finger);
    }
    forgetFingers(e);
  });
  listen('touchcancel', forgetFingers);
  // the browser scrolls: the next tap may really be meant to stop that
  window.addEventListener(
    'pointercancel',
    () => {
      ignoredTapEnd = 0;
      touchStarts.clear();
    },
    true,
  );
}

function forgetFingers({ touches, changedTouches }: TouchEvent) {
  for (const { identifier } of changedTouches) touchStarts.delete(identifier);
  needsClicks &&= touches.length > 0;
}

function sendClick(e: TouchEvent, { target, clientX, clientY }: Touch) {
  if (!(target instanceof Element) || target.closest('#mobile')) return; // touch controls react when pressed
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) {
    target.focus(); // a click from a script wouldn't open the keyboard
    return;
  }
  const pressedElement = target.closest('button') ?? target;
  if (!pressedElement.contains(document.elementFromPoint(clientX, clientY))) return;
  if (e.cancelable) e.preventDefault(); // in case the browser sends a click after all
  if (!(pressedElement instanceof HTMLElement) || pressedElement.matches(':disabled')) return;
  // closes the keyboard if the player was typing, as the browser's own click does
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  // not `click()`: the guard against double presses ignores clicks made by the game's own code
  const clickInit = {
    bubbles: true,
    cancelable: true,
    composed: true,
    detail: 1,
    clientX,
    clientY,
  };
  pressedElement.dispatchEvent(new MouseEvent('click', clickInit));
}
