import * as v from 'valibot';
import { flag } from '../engine/core/outside';
import { type Animal, animals } from '../farm/animals/animals';
import { deed, index, key } from '../farm/deed';

const wish = {
  /** a row of `CRIA_OPS` */
  op: key,
  /** a building */
  id: v.optional(index, 0),
  /** a place in a list: an animal's, an egg's */
  n: v.optional(index, 0),
  /** the number of the animal that was meant */
  quem: v.optional(index, 0),
  /** an egg's key */
  k: v.optional(key, ''),
  t: v.optional(flag, false),
};
type Wish = { [K in keyof typeof wish]: v.InferOutput<(typeof wish)[K]> };

/** What players do with their animals, by its name; rooms add theirs. */
export const CRIA_OPS: Record<string, (wish: Wish) => void> = {};

const criaCmd = deed('cria', wish, (given) => {
  if (Object.hasOwn(CRIA_OPS, given.op)) CRIA_OPS[given.op]?.(given);
});

/** Does one of them here, or asks the host for it; true when it was sent there. */
export const criaAsk = (op: string, given: Partial<Omit<Wish, 'op'>>) =>
  criaCmd({ id: 0, n: 0, quem: 0, k: '', t: false, ...given, op });

/** How a request names an animal. */
export const meaning = (a: Animal) => ({ n: animals.indexOf(a), quem: a.num ?? 0 });

/** The animal that a request means, wherever it stands in the list by now; none when it has gone. */
export const meant = ({ n, quem }: Pick<Wish, 'n' | 'quem'>) =>
  quem ? animals.find((a) => a.num === quem) : animals[n];
