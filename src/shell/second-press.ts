import { set } from '../engine/core/set';

/** Milliseconds within which the second press must come. */
const SURE = 3000;

/** For buttons that do what can't be taken back: they ask first, and act when they are pressed again. */
export function secondPress() {
  const first = { of: undefined as unknown, timer: 0, redraw: () => {} };
  const forget = () => {
    window.clearTimeout(first.timer);
    first.of = undefined;
    first.redraw();
  };
  return {
    /** It asks now; `what` tells one button from another. */
    asks: (what: unknown = true) => first.of === what,
    /** The question begins anew. */
    forget,
    /** True when this is the second press; `redraw` shows what the button says, also when time is up. */
    press(redraw: () => void, what: unknown = true): boolean {
      const again = first.of === what;
      forget();
      if (again) return true;
      set(first, { of: what, redraw, timer: window.setTimeout(forget, SURE) });
      redraw();
      return false;
    },
  };
}
