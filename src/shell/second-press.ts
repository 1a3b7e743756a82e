import { set } from '../engine/core/set';

/** Milliseconds within which the second press must come. */
const CONFIRM_TIME = 3000;

/** For buttons whose action can't be undone: the first press asks for confirmation, the second one acts. */
export function secondPress() {
  const first = { of: undefined as unknown, timer: 0, redraw: () => {} };
  const forget = () => {
    window.clearTimeout(first.timer);
    first.of = undefined;
    first.redraw();
  };
  return {
    /** True while the button waits for its second press; `what` tells one button from another. */
    asks: (what: unknown = true) => first.of === what,
    /** Cancels the confirmation. */
    forget,
    /** Returns true on the second press. `redraw` updates the button's text, also when the time is up. */
    press(redraw: () => void, what: unknown = true): boolean {
      const again = first.of === what;
      forget();
      if (again) return true;
      set(first, { of: what, redraw, timer: window.setTimeout(forget, CONFIRM_TIME) });
      redraw();
      return false;
    },
  };
}
