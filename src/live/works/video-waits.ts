import { counts } from '../../engine/core/schemas';
import { OBRA_LONGA, obraChave } from '../../farm/building/speed-up';
import type { Work } from '../../farm/building/works';
import { storedValue } from '../../shell/device';

// Limits how often a video can speed up the same long building job. The wait goes on while the game is closed.

/** Seconds between two videos for the same building job. */
const OBRA_AD_ESPERA = 900;

/** When the next video may be watched for each building job, in ms since 1970. */
const nextVideoTimes = storedValue('trv-obra-ad', counts, {});

/** Returns the seconds until a video can speed the building job up again. */
export function secondsUntilNextVideo(work: Work): number {
  if (work.duration <= OBRA_LONGA) return 0;
  const secondsLeft = Math.ceil(
    ((nextVideoTimes.read()[obraChave(work)] ?? 0) - Date.now()) / 1000,
  );
  // if more time is left than the whole wait, the device's clock was ahead when the time was saved
  return secondsLeft > OBRA_AD_ESPERA ? 0 : Math.max(0, secondsLeft);
}

/** Starts the wait until the next video for this building job, and deletes the waits that are over. */
export function obraMarcaEspera(work: Work): void {
  if (work.duration <= OBRA_LONGA) return;
  const activeWaits = Object.entries(nextVideoTimes.read()).filter(
    ([, until]) => until > Date.now(),
  );
  nextVideoTimes.write({
    ...Object.fromEntries(activeWaits),
    [obraChave(work)]: Date.now() + OBRA_AD_ESPERA * 1000,
  });
}
