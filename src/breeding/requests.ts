import * as v from 'valibot';
import { flag } from '../engine/core/schemas';
import { type Animal, animals } from '../farm/animals/animals';
import { deed, keyText, listIndex } from '../farm/deed';

// Guests' devices send these fields, so the short keys stay.
const requestFields = {
  /** key of `CRIA_OPS` */
  op: keyText,
  /** id of a building */
  id: v.optional(listIndex, 0),
  /** index of an animal or an egg */
  n: v.optional(listIndex, 0),
  /** `idNumber` of the animal, in case its index has changed */
  quem: v.optional(listIndex, 0),
  /** item key of an egg; for one in a hatchery also its state, in case its index has changed */
  k: v.optional(keyText, ''),
  /** for eggs: true to put in as many as fit */
  t: v.optional(flag, false),
};
type BreedingRequest = {
  [K in keyof typeof requestFields]: v.InferOutput<(typeof requestFields)[K]>;
};

/** What players can do with their animals ("vende" sells one), by name. Other modules add their own functions. */
export const CRIA_OPS: Record<string, (request: BreedingRequest) => void> = {};

const criaCmd = deed('cria', requestFields, (request) => {
  if (Object.hasOwn(CRIA_OPS, request.op)) CRIA_OPS[request.op]?.(request);
});

/** Runs the function `op` of `CRIA_OPS`. A guest's device sends the request to the host instead, and returns true. */
export const criaAsk = (op: string, fields: Partial<Omit<BreedingRequest, 'op'>>) =>
  criaCmd({ id: 0, n: 0, quem: 0, k: '', t: false, ...fields, op });

/** Identifies an animal in a request. */
export const identifyAnimal = (a: Animal) => ({ n: animals.indexOf(a), quem: a.idNumber ?? 0 });

/** Returns the animal that a request is about, even if its index has changed; undefined if it is gone. */
export const findAnimal = ({ n, quem }: Pick<BreedingRequest, 'n' | 'quem'>) =>
  quem ? animals.find((a) => a.idNumber === quem) : animals[n];
