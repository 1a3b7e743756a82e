import { articleOf, capitalize, falta, fmtCountdown, fmtTime } from '../../engine/core/texts';
import { defineVisitorHelp } from '../help';
import { floatTextOnFarm } from '../news';
import { type Work, works } from './works';

/** Building jobs (`obras`) that take longer than this, in seconds, are sped up in steps. */
export const OBRA_LONGA = 3600;
/** Seconds that one step skips of a long building job. */
const OBRA_PASSO = 3600;
/** Price in coins for each minute that is skipped, rounded up. */
const OBRA_PRECO = 200;

/** Returns a building job's key, which never changes: "site:12", "poco:0". */
export const obraChave = ({ kind, targetId }: Work) => `${kind}:${targetId}`;

/** Returns how many seconds a building job still takes, rounded up. */
export const obraFalta = ({ elapsed, duration }: Work) =>
  Math.max(0, Math.ceil(duration - elapsed));

/** True if a building job is long, and one step wouldn't finish it. */
export const obraLonga = ({ elapsed, duration }: Work) =>
  duration > OBRA_LONGA && duration - elapsed > OBRA_PASSO + 1;

/** Formats the remaining time of a building job, as shown at the site. */
export const obraRelogio = fmtCountdown;

/** Returns the price in coins for speeding up a building job once. */
export const obraPreco = (work: Work) =>
  OBRA_PRECO * (obraLonga(work) ? OBRA_PASSO / 60 : Math.max(1, Math.ceil(obraFalta(work) / 60)));

/** Speeds up a building job: a long one by one step, others to their end. Returns false if it has already ended. */
export function obraAvanca(work: Work): boolean {
  if (!works.includes(work)) return false;
  const isOneStep = obraLonga(work);
  work.elapsed = isOneStep ? Math.min(work.elapsed + OBRA_PASSO, work.duration - 1) : work.duration;
  const text = isOneStep
    ? `−1 hora! ${capitalize(falta(fmtTime(obraFalta(work))))}`
    : `${work.name} pront${articleOf(work.name)}!`;
  floatTextOnFarm(work, Math.max(work.width, work.depth) >= 3.5 ? 3.4 : 2, text, 'gold', 1.6);
  return true;
}

/** Lets a visitor speed up a building job for the farm's owner. `workKey` identifies the job, see `obraChave`. */
defineVisitorHelp('obra', {
  apply: (workKey) => {
    const work = works.find(
      (candidate) => obraChave(candidate) === workKey && candidate.elapsed < candidate.duration,
    );
    return work && obraAvanca(work) ? 1 : 0;
  },
  ownerMessage: (count) => (count > 1 ? `${count} obras adiantadas` : 'obra adiantada'),
});
