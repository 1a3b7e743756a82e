import { hook, type Work } from './hook';

/** Effects, such as messages and sounds, by the names under which the host sends them to guests. */
export const PLAYER_EFFECTS: Record<string, ReturnType<typeof hook<Work>>> = {};

/**
 * Creates a hook for an effect that only the player who caused it sees or hears. If that is a guest, the host sends
 * him the call, and it runs on his device.
 */
export function playerEffect<F extends Work>(name: string, first: F) {
  if (Object.hasOwn(PLAYER_EFFECTS, name)) throw new Error(`Two effects travel as "${name}".`);
  const call = hook(first);
  PLAYER_EFFECTS[name] = call;
  return call;
}
