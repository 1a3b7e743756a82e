import * as v from 'valibot';
import { booleanSchema } from '../engine/core/schemas';
import { type Animal, animals } from '../farm/animals/animals';
import { deed, keySchema, wholeNumberSchema } from '../farm/deed';

// Fields of a request about an animal or an egg. Guests' devices send these keys to the host, so they can't be renamed.
const requestFieldSchemas = {
  /** key of `BREEDING_ACTIONS` */
  op: keySchema,
  /** id of a building */
  id: v.optional(wholeNumberSchema, 0),
  /** index of an animal or an egg */
  n: v.optional(wholeNumberSchema, 0),
  /** `idNumber` of the animal, in case its index has changed */
  quem: v.optional(wholeNumberSchema, 0),
  /** item key of an egg (`ovo_peru`); for an egg in a hatchery followed by its state, in case its index has changed */
  k: v.optional(keySchema, ''),
  /** for eggs: true to put in as many as fit */
  t: v.optional(booleanSchema, false),
};
type BreedingRequest = {
  [K in keyof typeof requestFieldSchemas]: v.InferOutput<(typeof requestFieldSchemas)[K]>;
};

/** What players can do with their animals ("vende" sells one), by name. Other modules add their own functions. */
export const BREEDING_ACTIONS: Record<string, (request: BreedingRequest) => void> = {};

/** Deed (an action that changes the shared farm) that runs the requested function of `BREEDING_ACTIONS`. */
const criaCmd = deed('cria', requestFieldSchemas, (request) => {
  if (Object.hasOwn(BREEDING_ACTIONS, request.op)) BREEDING_ACTIONS[request.op]?.(request);
});

/**
 * Runs the function `op` of `BREEDING_ACTIONS`. A guest's device sends the request to the host instead, and returns
 * true.
 */
export const runBreedingAction = (op: string, fields: Partial<Omit<BreedingRequest, 'op'>>) =>
  criaCmd({ id: 0, n: 0, quem: 0, k: '', t: false, ...fields, op });

/** Returns the fields that tell the host which animal a request is about. */
export const animalRequestFields = (a: Animal) => ({
  n: animals.indexOf(a),
  quem: a.idNumber ?? 0,
});

/** Returns the animal that a request is about, even if its index has changed; undefined if it is gone. */
export const findAnimal = ({ n, quem }: Pick<BreedingRequest, 'n' | 'quem'>) =>
  quem ? animals.find((a) => a.idNumber === quem) : animals[n];
