import { hook, type Work } from './hook';

/** What a rule shows or sounds, by the name under which it travels to the player whose deed it was. */
export const SHOWN: Record<string, ReturnType<typeof hook<Work>>> = {};

/**
 * A hook whose calls are seen or heard by whoever did the deed, also as a guest on another's farm:
 * there the host notes the call down, and it happens on the guest's device.
 */
export function shown<F extends Work>(name: string, first: F) {
  if (Object.hasOwn(SHOWN, name)) throw new Error(`Two effects travel as "${name}".`);
  const call = hook(first);
  SHOWN[name] = call;
  return call;
}
