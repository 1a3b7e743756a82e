/** Distance in pixels that a finger may move in a tap; beyond it, it has scrolled or dragged. */
const MAX_TAP_MOVE = 14;

/**
 * Selects the touch controls, and the markers of buildings that can be moved: they react when pressed, so they need no
 * clicks.
 */
const PRESS_CONTROLS_SELECTOR = '#mobile, #mvMarcas';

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
/**
 * Where each finger touched the screen, by its identifier, whether it may still be a tap, and whether it drags something
 * without scrolling, such as the stick.
 */
const touchStarts = new Map<number, { x: number; y: number; mayBeTap: boolean; isDrag: boolean }>();

/**
 * Makes every tap click:
 * - Browsers send no click while another finger is down, so this sends it, such as on the hotbar while a thumb holds the
 *   stick.
 * - Browsers ignore the tap after a quick drag, such as with the stick, as if it only stopped the scrolling. So this
 *   tells them that the drag doesn't scroll.
 */
export function makeTapsClick(): void {
  const listen = (
    type: 'touchstart' | 'touchmove' | 'touchend' | 'touchcancel',
    listener: (e: TouchEvent) => void,
  ) => window.addEventListener(type, listener, { capture: true, passive: type !== 'touchend' });
  listen('touchstart', (e) => {
    hadSeveralFingers ||= e.touches.length > 1;
    // keep copies: Safari moves a finger's `Touch` object instead of creating another
    for (const { identifier, target, clientX: x, clientY: y } of e.changedTouches) {
      // Decided at once, since slow devices may report only where a drag ends. A marker disappears when pressed, and its
      // `touchmove` events then don't reach the window.
      const isDrag = target instanceof Element && !!target.closest(PRESS_CONTROLS_SELECTOR);
      touchStarts.set(identifier, { x, y, mayBeTap: true, isDrag });
    }
    // only there, since lists would wait for this listener before they scroll
    if (e.target instanceof Element && forbidsScrolling(e.target, true))
      e.target.addEventListener('touchmove', preventScrolling, { passive: false });
  });
  listen('touchmove', (e) => {
    for (const { identifier, target, clientX, clientY } of e.changedTouches) {
      const touchStart = touchStarts.get(identifier);
      if (!touchStart?.mayBeTap) continue;
      const dx = Math.abs(clientX - touchStart.x);
      const dy = Math.abs(clientY - touchStart.y);
      if (Math.hypot(dx, dy) <= MAX_TAP_MOVE) continue;
      touchStart.mayBeTap = false;
      touchStart.isDrag = target instanceof Element && forbidsScrolling(target, dx > dy);
    }
  });
  listen('touchend', (e) => {
    for (const finger of e.changedTouches) {
      if (hadSeveralFingers && touchStarts.get(finger.identifier)?.mayBeTap) sendClick(e, finger);
    }
    forgetFingers(e);
  });
  listen('touchcancel', forgetFingers);
}

/** True if the page's style forbids the browser to scroll when a finger moves on the element in this direction. */
function forbidsScrolling(element: Element | null, isHorizontal: boolean): boolean {
  if (!element) return false;
  const { touchAction, overflowX, overflowY } = getComputedStyle(element);
  if (touchAction === 'none' || (touchAction === 'pan-y' && isHorizontal)) return true;
  // a list scrolls even if what surrounds it forbids scrolling
  const isList = /auto|scroll/.test(overflowX + overflowY);
  return !isList && forbidsScrolling(element.parentElement, isHorizontal);
}

/** Tells the browser that a drag doesn't scroll. Not for taps: Safari may send no click if their moves are prevented. */
function preventScrolling(e: Event) {
  if (!(e instanceof TouchEvent && e.cancelable)) return;
  if ([...e.changedTouches].some((f) => touchStarts.get(f.identifier)?.isDrag)) e.preventDefault();
}

function forgetFingers({ touches, changedTouches }: TouchEvent) {
  for (const { identifier } of changedTouches) touchStarts.delete(identifier);
  hadSeveralFingers &&= touches.length > 0;
}

/** Returns the button that a finger has touched, or else the element under it. */
const touchedElement = ({ target }: Touch) =>
  target instanceof Element ? (target.closest('button') ?? target) : null;

function sendClick(e: TouchEvent, finger: Touch) {
  const { clientX, clientY } = finger;
  const pressedElement = touchedElement(finger);
  if (!pressedElement || pressedElement.closest(PRESS_CONTROLS_SELECTOR)) return;
  if (!pressedElement.contains(document.elementFromPoint(clientX, clientY))) return;
  if (e.cancelable) e.preventDefault(); // in case the browser sends a click after all
  if (!(pressedElement instanceof HTMLElement) || pressedElement.matches(':disabled')) return;
  // opens or closes the keyboard, as the browser's own click does
  if (pressedElement.matches('input, textarea')) pressedElement.focus();
  else if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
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
  // other fingers on the same button don't press it, too: they would confirm what its new text asks
  for (const otherFinger of [...e.touches, ...e.changedTouches]) {
    if (touchedElement(otherFinger) === pressedElement) touchStarts.delete(otherFinger.identifier);
  }
}

const isSlider = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'range';

/** Gives a slider its value back if the finger on it scrolls: browsers move the slider as soon as it is touched. */
export function restoreSlidersOnScroll(): void {
  const valuesBefore = new WeakMap<HTMLInputElement, string>();
  const handlePress = ({ target }: Event) =>
    void (isSlider(target) && valuesBefore.set(target, target.value));
  const handleScroll = ({ target }: Event) => {
    if (!isSlider(target)) return;
    target.value = valuesBefore.get(target) ?? target.value;
    // no `change`, which would play the new volume's sound
    target.dispatchEvent(new Event('input', { bubbles: true }));
  };
  window.addEventListener('pointerdown', handlePress, true);
  window.addEventListener('pointercancel', handleScroll, true); // the browser scrolls from here on
}
