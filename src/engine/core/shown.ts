import { hook, type Work } from './hook';

/** Effects, such as messages and sounds, by the names under which the host sends them to guests. */
export const SHOWN: Record<string, ReturnType<typeof hook<Work>>> = {};

/**
 * Creates a hook for an effect that only the player who caused it sees or hears. If that is a guest, the host sends
 * him the call, and it runs on his device.
 */
export function shown<F extends Work>(name: string, first: F) {
  if (Object.hasOwn(SHOWN, name)) throw new Error(`Two effects travel as "${name}".`);
  const call = hook(first);
  SHOWN[name] = call;
  return call;
}
