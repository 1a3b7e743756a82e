import type { Pos } from '../../engine/core/points';

/** Listeners for presses on the world, in the order in which they are asked. */
const LISTENER_ORDER = ['fishing', 'placing', 'arrange'] as const;

/** Returns true if the listener has handled the press; `point` is the pressed point of the ground. */
type PressListener = (point: Pos, e: PointerEvent) => boolean;

const listeners = new Map<(typeof LISTENER_ORDER)[number], PressListener>();

/** Adds a listener for presses on the world, by mouse or finger. It is asked before the game handles the press. */
export const addPressListener = (owner: (typeof LISTENER_ORDER)[number], listener: PressListener) =>
  void listeners.set(owner, listener);

/** Passes a press to the listeners until one has handled it. Returns true if one has. */
export const passPressToListeners = (point: Pos, e: PointerEvent) =>
  LISTENER_ORDER.some((owner) => listeners.get(owner)?.(point, e));
