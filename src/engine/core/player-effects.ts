import { type AnyFunction, hook } from './hook';

/** Effects that the host can send to guests, such as notices and sounds, by the names under which they are sent. */
export const EFFECTS_FOR_ACTING_PLAYER: Record<string, ReturnType<typeof hook<AnyFunction>>> = {};

/**
 * Creates a hook for an effect that only the player who caused it sees or hears. If that player is a guest, the host
 * sends the call to the guest's device, which runs it.
 */
export function effectForActingPlayer<F extends AnyFunction>(name: string, defaultFunction: F) {
  if (Object.hasOwn(EFFECTS_FOR_ACTING_PLAYER, name))
    throw new Error(`Two effects travel as "${name}".`);
  const effect = hook(defaultFunction);
  EFFECTS_FOR_ACTING_PLAYER[name] = effect;
  return effect;
}
