import { type Work, works } from './works';

/** Works longer than this many seconds are sped up one step at a time. */
export const OBRA_LONGA = 3600;
/** Seconds that one step takes off a long work. */
export const OBRA_PASSO = 3600;

/** What a work is called by, for ever: "site:12", "poco:0". */
export const obraChave = ({ kind, ref }: Work) => `${kind}:${ref}`;

/** Whole seconds left. */
export const obraFalta = ({ t, total }: Work) => Math.max(0, Math.ceil(total - t));

/** Long, and one step doesn't end it. */
export const obraLonga = ({ t, total }: Work) => total > OBRA_LONGA && total - t > OBRA_PASSO + 1;

/** Speeds a work up: a long one by a step, any other to its end. False when it is over already. */
export function obraAvanca(work: Work): boolean {
  if (!works.includes(work)) return false;
  work.t = obraLonga(work) ? Math.min(work.t + OBRA_PASSO, work.total - 1) : work.total;
  return true;
}
