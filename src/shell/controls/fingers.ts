/** Distance in pixels that a finger may move in a tap; beyond it, it has scrolled or dragged. */
const MAX_TAP_MOVE = 14;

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

/** Whether several fingers have touched the screen since no finger was on it. */
let hadSeveralFingers = false;
/** Where each finger touched the screen, by its identifier. */
const touchStarts = new Map<number, Pick<Touch, 'clientX' | 'clientY'>>();

/**
 * Makes taps work while another finger is down. Browsers send a click only for a single finger, so this sends clicks
 * for the others, such as taps on the hotbar while a thumb holds the stick.
 */
export function enableMultiTouchClicks(): void {
  const listen = (
    type: 'touchstart' | 'touchend' | 'touchcancel',
    listener: (e: TouchEvent) => void,
  ) => window.addEventListener(type, listener, { capture: true, passive: type !== 'touchend' });
  listen('touchstart', (e) => {
    hadSeveralFingers ||= e.touches.length > 1;
    // keep copies: Safari moves a finger's `Touch` object instead of creating another
    for (const { identifier, clientX, clientY } of e.changedTouches)
      touchStarts.set(identifier, { clientX, clientY });
  });
  listen('touchend', (e) => {
    if (hadSeveralFingers) for (const finger of e.changedTouches) sendClick(e, finger);
    forgetFingers(e);
  });
  listen('touchcancel', forgetFingers);
}

function forgetFingers({ touches, changedTouches }: TouchEvent) {
  for (const { identifier } of changedTouches) touchStarts.delete(identifier);
  hadSeveralFingers &&= touches.length > 0;
}

function sendClick(e: TouchEvent, { identifier, target, clientX, clientY }: Touch) {
  const touchStart = touchStarts.get(identifier);
  if (
    !touchStart ||
    Math.hypot(clientX - touchStart.clientX, clientY - touchStart.clientY) > MAX_TAP_MOVE
  )
    return;
  if (!(target instanceof Element) || target.closest('#mobile')) return; // touch controls react when pressed
  const pressedElement = target.closest('button') ?? target;
  if (!pressedElement.contains(document.elementFromPoint(clientX, clientY))) return;
  if (e.cancelable) e.preventDefault(); // in case the browser sends a click after all
  if (!(pressedElement instanceof HTMLElement) || pressedElement.matches(':disabled')) return;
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
