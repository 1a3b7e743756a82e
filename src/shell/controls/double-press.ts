/** A second press this soon, in ms, and this near, in pixels, was meant for what stood there before. */
const SOON = 350;
const NEAR = 24;

/** The last press that counted: its button, or whatever else it was on. */
const last = { on: null as Element | null, x: 0, y: 0, at: Number.NEGATIVE_INFINITY };
let stray = false;

const pressable = (e: Event) =>
  e.target instanceof Element ? (e.target.closest('button, a, input, label') ?? e.target) : null;

/**
 * A double click or a double tap never reaches a button that has only just appeared under the
 * pointer. The same button may be pressed as fast as one likes.
 */
export function guardDoublePresses(): void {
  const down = (e: PointerEvent) => {
    const on = pressable(e);
    const again =
      e.timeStamp - last.at < SOON && Math.hypot(e.clientX - last.x, e.clientY - last.y) < NEAR;
    stray = again && on !== last.on;
    Object.assign(last, { x: e.clientX, y: e.clientY, at: e.timeStamp });
    if (!stray) last.on = on;
  };
  const click = (e: MouseEvent) => {
    if (!stray || e.detail === 0) return; // keys press what they have reached
    e.stopPropagation();
    e.preventDefault();
  };
  window.addEventListener('pointerdown', down, true);
  window.addEventListener('click', click, true);
}
