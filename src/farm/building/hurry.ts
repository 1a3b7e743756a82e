import { over } from '../../engine/core/points';
import { falta, fmtClock, fmtTime, oA, upFirst } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { help } from '../help';
import { type Work, works } from './works';

/** Works longer than this many seconds are sped up one step at a time. */
export const OBRA_LONGA = 3600;
/** Seconds that one step takes off a long work. */
const OBRA_PASSO = 3600;
/** Coins for each minute that has begun. */
const OBRA_PRECO = 200;

/** What a work is called by, for ever: "site:12", "poco:0". */
export const obraChave = ({ kind, ref }: Work) => `${kind}:${ref}`;

/** Whole seconds left. */
export const obraFalta = ({ t, total }: Work) => Math.max(0, Math.ceil(total - t));

/** Long, and one step doesn't end it. */
export const obraLonga = ({ t, total }: Work) => total > OBRA_LONGA && total - t > OBRA_PASSO + 1;

/** The time left, as it stands on a work. */
export const obraRelogio = fmtClock;

/** Coins for speeding it up once. */
export const obraPreco = (work: Work) =>
  OBRA_PRECO * (obraLonga(work) ? OBRA_PASSO / 60 : Math.max(1, Math.ceil(obraFalta(work) / 60)));

/** Speeds a work up: a long one by a step, any other to its end. False when it is over already. */
export function obraAvanca(work: Work): boolean {
  if (!works.includes(work)) return false;
  const step = obraLonga(work);
  work.t = step ? Math.min(work.t + OBRA_PASSO, work.total - 1) : work.total;
  const says = step
    ? `−1 hora! ${upFirst(falta(fmtTime(obraFalta(work))))}`
    : `${work.name} pront${oA(work.name)}!`;
  floatText(over(work, Math.max(work.w, work.d) >= 3.5 ? 3.4 : 2), says, 'gold', 1.6);
  return true;
}

/** A visitor speeds up the work of that key. */
help('obra', {
  apply: (key) => {
    const work = works.find((w) => obraChave(w) === key && w.t < w.total);
    return work && obraAvanca(work) ? 1 : 0;
  },
  told: (n) => (n > 1 ? `${n} obras adiantadas` : 'obra adiantada'),
});
