import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import { integer, text } from '../engine/core/schemas';
import { deferSaving } from './page';

// --- schemas for the fields of a deed (an action that changes the farm), which may come from another player ---

/** Schema for a row or column of the crop grid. */
export const gridIndexSchema = integer(-1000, 1000);
/** Schema for a rotation in quarter turns. It reduces the number to 0 to 3. */
export const quarterTurnsSchema = v.pipe(
  v.number(),
  v.finite(),
  v.transform((n) => ((Math.trunc(n) % 4) + 4) % 4),
);
/** Schema for a number from 0 on, such as an id, or an index in a list that has the same order on every device. */
export const wholeNumberSchema = integer(0, 1e6);
/** Schema for a number of items: at least one. */
export const positiveCountSchema = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(9999));
/** Schema for a key of a table, or an id. */
export const keySchema = text(60);

/** A guest's request to the host. */
export interface GuestRequest {
  /** name of the request, usually that of a deed, which is an action that changes the farm */
  a: string;
  [field: string]: unknown;
}

/**
 * On a guest's device, asks the host to carry out an action, and returns true. On other devices, returns false.
 */
export const coopSend = hook((_action: GuestRequest): boolean => false);

/**
 * Returns 'host' if this device simulates a shared farm, 'guest' if another device does, null if the player is alone.
 */
export const multiplayerRole = hook((): 'host' | 'guest' | null => null);

/** Returns the id of the guest for whom the host is acting now; undefined for this device's own player. */
export const actingGuest = hook((): number | undefined => undefined);

type FieldSchemas = Record<string, v.GenericSchema>;
type FieldValues<F extends FieldSchemas> = v.InferOutput<v.ObjectSchema<F, undefined>>;

/** Handlers of guests' requests, by name. They return false if the fields are invalid. */
const requestHandlers = new Map<string, (fieldValues: unknown) => boolean>();

/** Maximum length of a request's name. */
export const MAX_REQUEST_NAME_LENGTH = 20;

/** Registers how the host handles a guest's request. The fields are validated before `run` gets them. */
export function onGuestRequest<F extends FieldSchemas>(
  name: string,
  fields: F,
  run: (values: FieldValues<F>) => void,
) {
  if (requestHandlers.has(name)) throw new Error(`Two deeds are called ${name}.`);
  if (name.length > MAX_REQUEST_NAME_LENGTH || 'a' in fields || 'c' in fields)
    throw new Error(
      `Guests can't send ${name}: its name is too long, or a field is called a or c.`,
    );
  const schema = v.object(fields);
  requestHandlers.set(name, (fieldValues) => {
    const parsed = v.safeParse(schema, fieldValues);
    if (parsed.success) run(parsed.output as FieldValues<F>);
    return parsed.success;
  });
}

type DeedFunction<F extends FieldSchemas> = (values: FieldValues<F>) => boolean;
type Deed<F extends FieldSchemas> = ReturnType<typeof hook<DeedFunction<F>>> & {
  /** true if visitors of the farm can do it as on their own farm. The farm's owner gets the items that it yields. */
  visitorAccess?: boolean;
};

/** All deeds (actions that change the farm) by name. */
const deeds = new Map<string, { visitorAccess?: boolean }>();
/** True if visitors of the farm may do this deed. */
export const canVisitorDo = (name: string): boolean => deeds.get(name)?.visitorAccess ?? false;

/**
 * Runs the function of a deed on this device. The farm is saved only after the function has ended. On a visit,
 * `social/help/yields.ts` wraps this hook, so that the farm's owner gets what the deed yields.
 */
export const runDeed = hook((run: () => void): void => deferSaving(run));

/**
 * Defines a deed: an action that changes the farm. On a guest's device, calling the deed sends it to the host and
 * returns true. Otherwise the deed runs here and returns false. The host runs a guest's deed with the guest in the
 * player's place, so `run` must have all its effects during the call, never in a timer.
 */
export function deed<F extends FieldSchemas>(
  name: string,
  fields: F,
  run: (values: FieldValues<F>) => void,
) {
  const deedFunction: Deed<F> = hook((values: FieldValues<F>): boolean => {
    if (coopSend({ ...values, a: name })) return true;
    runDeed(() => run(values));
    return false;
  });
  deeds.set(name, deedFunction);
  onGuestRequest(name, fields, deedFunction);
  return deedFunction;
}

/** Runs a guest's request. Returns false if there is no such deed or its fields are invalid. */
export const runGuestRequest = ({ a: name, ...fieldValues }: GuestRequest): boolean =>
  requestHandlers.get(name)?.(fieldValues) ?? false;
