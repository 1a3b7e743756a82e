import { setFields } from '../engine/core/set';

/**
 * Creates a confirmation for buttons whose action can't be undone: the player must press them twice, within
 * `confirmTime` ms.
 */
export function createPressConfirmation(confirmTime = 3000) {
  const firstPress = { action: undefined as unknown, timer: 0, redraw: () => {} };
  const cancel = () => {
    window.clearTimeout(firstPress.timer);
    firstPress.action = undefined;
    firstPress.redraw();
  };
  return {
    /** True while a button waits for its second press. `action` identifies the button if there are several. */
    isPending: (action: unknown = true) => firstPress.action === action,
    cancel,
    /**
     * Handles a press. Returns true if it's the second one, which confirms the action. `redraw` updates the button's
     * text whenever `isPending` changes; a panel does that by itself.
     */
    press(action: unknown = true, redraw = () => {}): boolean {
      const isSecondPress = firstPress.action === action;
      cancel();
      if (isSecondPress) return true;
      setFields(firstPress, { action, redraw, timer: window.setTimeout(cancel, confirmTime) });
      redraw();
      return false;
    },
  };
}
