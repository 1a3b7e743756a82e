interface Pin {
  /** stands still, and holds the element where it is */
  hold: Animation;
  /** the pixel, and what `pin` was given beside it */
  x: number;
  y: number;
  rest: string;
}
const pins = new WeakMap<Element, Pin>();

/** A shorter way, in pixels, isn't seen. */
const SHORT = 0.25;

/**
 * Puts an element of the layer over the picture at a pixel, its middle above it, or as `rest` says.
 * To be called each frame. An animation that never runs holds it there: when a style moves something,
 * the browser sorts all layers of the page anew, which takes it longer than a dozen of these.
 */
export function pin(element: Element, x: number, y: number, rest = 'translate(-50%, -100%)'): void {
  let last = pins.get(element);
  if (!last) {
    // from its first moment on it shows its end
    const hold = element.animate({}, { duration: 1, easing: 'step-start' });
    hold.pause();
    last = { hold, x: Number.NaN, y, rest };
    pins.set(element, last);
  }
  if (Math.abs(x - last.x) < SHORT && Math.abs(y - last.y) < SHORT && rest === last.rest) return;
  last.x = x;
  last.y = y;
  last.rest = rest;
  const transform = `translate(${x}px, ${y}px) ${rest}`;
  (last.hold.effect as KeyframeEffect).setKeyframes({ transform });
}
