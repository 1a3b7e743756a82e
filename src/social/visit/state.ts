import type { Person } from '../wire';

/** The player on somebody else's farm. */
export const visita = {
  on: false,
  /** one farm makes way for the other: nothing is saved, nothing is locked */
  troca: false,
  entrando: false,
  dono: null as Person | null,
  /** he has liked this farm today */
  curti: false,
};

export const visAtiva = () => visita.on && !visita.troca;
