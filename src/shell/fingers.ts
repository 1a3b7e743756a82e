/** Several fingers are, or were, on the glass since it was last free. */
let several = false;

/**
 * Browsers click for one finger only. While a thumb holds the stick, the others click here what
 * they press: places of the hotbar, the backpack, what stands in a panel.
 */
export function clickWithEveryFinger(): void {
  const watch = (e: TouchEvent) => {
    several = e.touches.length > 1 || (several && e.touches.length > 0);
  };
  window.addEventListener('touchstart', watch, { capture: true, passive: true });
  window.addEventListener(
    'touchend',
    (e) => {
      // what can't be prevented has scrolled a list
      if (several && e.cancelable) for (const finger of e.changedTouches) lift(e, finger);
      if (!e.touches.length) several = false;
    },
    { capture: true, passive: false },
  );
  window.addEventListener('touchcancel', watch, true);
}

function lift(e: TouchEvent, { target, clientX, clientY }: Touch) {
  if (!(target instanceof Element)) return;
  const pressed = target.closest('button') ?? target;
  const under = document.elementFromPoint(clientX, clientY);
  if (!(pressed instanceof HTMLElement) || !pressed.contains(under)) return;
  e.preventDefault(); // should the browser mean to click after all
  pressed.click();
}
