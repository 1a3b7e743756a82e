import * as v from 'valibot';
import { flag } from '../engine/core/outside';
import { type Animal, animals } from '../farm/animals/animals';
import { deed, key, listIndex } from '../farm/deed';

const requestFields = {
  /** key of `CRIA_OPS` */
  op: key,
  /** id of a building */
  id: v.optional(listIndex, 0),
  /** index of an animal or an egg */
  n: v.optional(listIndex, 0),
  /** `num` of the animal, in case its index has changed */
  quem: v.optional(listIndex, 0),
  /** identifies an egg */
  k: v.optional(key, ''),
  /** for eggs: true to put in as many as fit */
  t: v.optional(flag, false),
};
type BreedingRequest = {
  [K in keyof typeof requestFields]: v.InferOutput<(typeof requestFields)[K]>;
};

/** What players can do with their animals, by name. Other modules add to it. */
export const CRIA_OPS: Record<string, (request: BreedingRequest) => void> = {};

const criaCmd = deed('cria', requestFields, (given) => {
  if (Object.hasOwn(CRIA_OPS, given.op)) CRIA_OPS[given.op]?.(given);
});

/** Does one of these things; a guest asks the host for it. True if it was sent to the host. */
export const criaAsk = (op: string, given: Partial<Omit<BreedingRequest, 'op'>>) =>
  criaCmd({ id: 0, n: 0, quem: 0, k: '', t: false, ...given, op });

/** Identifies an animal in a request. */
export const identifyAnimal = (a: Animal) => ({ n: animals.indexOf(a), quem: a.num ?? 0 });

/** Returns the animal that a request is about, even if its index has changed; undefined if it is gone. */
export const findAnimal = ({ n, quem }: Pick<BreedingRequest, 'n' | 'quem'>) =>
  quem ? animals.find((a) => a.num === quem) : animals[n];
