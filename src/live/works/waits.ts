import { counts } from '../../engine/core/outside';
import { OBRA_LONGA, obraChave } from '../../farm/building/hurry';
import type { Work } from '../../farm/building/works';
import { remembered } from '../../shell/device';

// Between two videos for the same long work some time must pass, with the game closed, too.

/** Seconds. */
const OBRA_AD_ESPERA = 900;

/** By a work's key, when its next video may be watched: milliseconds since 1970. */
const waits = remembered('trv-obra-ad', counts, {});

/** Seconds until a video may speed it up again. */
export function obraEspera(work: Work): number {
  if (work.total <= OBRA_LONGA) return 0;
  const left = Math.ceil(((waits.read()[obraChave(work)] ?? 0) - Date.now()) / 1000);
  // longer than any wait: the clock was ahead then
  return left > OBRA_AD_ESPERA ? 0 : Math.max(0, left);
}

/** A video has sped it up. */
export function obraMarcaEspera(work: Work): void {
  if (work.total <= OBRA_LONGA) return;
  const still = Object.entries(waits.read()).filter(([, until]) => until > Date.now());
  waits.keep({
    ...Object.fromEntries(still),
    [obraChave(work)]: Date.now() + OBRA_AD_ESPERA * 1000,
  });
}
