import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import { text, whole } from '../engine/core/outside';
import { inOnePiece } from './page';

// --- the fields of a deed, as they may come from another player ---

/** An index of the crop grid. */
export const square = whole(-1000, 1000);
/** Quarter turns; others than 0 to 3 are brought there. */
export const turn = v.pipe(
  v.number(),
  v.finite(),
  v.transform((n) => ((Math.trunc(n) % 4) + 4) % 4),
);
/** A place in a list that every device holds in the same order. */
export const index = whole(0, 1e6);
/** How many: whole, and at least one. */
export const amount = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(9999));
/** A key of a table, or an id. */
export const key = text(60);

/** A guest's wish, sent to whoever runs the farm. */
export interface GuestAction {
  a: string;
  [field: string]: unknown;
}

/** Offers an action to the host of the room; true when it went there, and nothing happens here. */
export const coopSend = hook((_action: GuestAction): boolean => false);

/** host: this device runs the farm for others; guest: another does; null: alone. */
export const netMode = hook((): 'host' | 'guest' | null => null);

/** The number of the guest whose deed is being done; none for this device's own player. */
export const doer = hook((): number | undefined => undefined);

type Fields = Record<string, v.GenericSchema>;
type Given<F extends Fields> = v.InferOutput<v.ObjectSchema<F, undefined>>;

/** What guests may ask for, by its kind, as the host does it. */
const asked = new Map<string, (wish: unknown) => boolean>();

/** Registers what the host does for a guest who asks; the fields are read before it runs. */
export function asHost<F extends Fields>(kind: string, fields: F, run: (given: Given<F>) => void) {
  if (asked.has(kind)) throw new Error(`Two deeds are called ${kind}.`);
  const whole = v.object(fields);
  asked.set(kind, (wish) => {
    const read = v.safeParse(whole, wish);
    if (read.success) run(read.output as Given<F>);
    return read.success;
  });
}

type Run<F extends Fields> = (given: Given<F>) => boolean;
type Deed<F extends Fields> = ReturnType<typeof hook<Run<F>>> & {
  /** who visits the farm may do it there; what it brings is the owner's */
  visit?: boolean;
};

/** Those that change the farm, by their kind. */
const deeds = new Map<string, { visit?: boolean }>();
/** Whether somebody who visits the farm may do that. */
export const visitorsDeed = (kind: string): boolean => deeds.get(kind)?.visit ?? false;

/** Does a deed here, at once. */
export const carryOut = hook((run: () => void): void => inOnePiece(run));

/**
 * Something that changes the farm that players share. Called by a guest it goes to the host and
 * answers true; anywhere else it happens here. The host does it with the guest in the player's
 * place, so its effects must come during the call itself, never by a timer.
 */
export function deed<F extends Fields>(kind: string, fields: F, run: (given: Given<F>) => void) {
  const call: Deed<F> = hook((given: Given<F>): boolean => {
    if (coopSend({ ...given, a: kind })) return true;
    carryOut(() => run(given));
    return false;
  });
  deeds.set(kind, call);
  asHost(kind, fields, call);
  return call;
}

/** Does what a guest asked for; false when there is no such deed, or its fields are none of it. */
export const doFor = ({ a, ...wish }: GuestAction): boolean => asked.get(a)?.(wish) ?? false;
