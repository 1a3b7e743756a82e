import type { Person } from '../wire';

/** The player on somebody else's farm. */
export const visita = {
  on: false,
  /** one farm makes way for another, which has got on without a word; so it stays if his own doesn't load */
  troca: false,
  dono: null as Person | null,
  /** he has liked this farm today */
  curti: false,
};
