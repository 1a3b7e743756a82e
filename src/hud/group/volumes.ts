import { clamp } from '../../engine/core/maths';
import { real, table } from '../../engine/core/outside';
import { voiceOf } from '../../online/voice/voice';
import { remembered } from '../../shell/device';

/** Maximum volume; 1 leaves a voice as it is. */
const MOST = 1.5;

/** Volume of each friend's voice for this player, by account id; 1 if missing. */
const kept = remembered('trv-vol-turma', table(real(0, MOST)), {});
const volumes = new Map(Object.entries(kept.read()));

export const turmaVol = (id: number): number => volumes.get(`${id}`) ?? 1;
voiceOf.answer(turmaVol);

export function setVolume(id: number, level: number): void {
  volumes.set(`${id}`, clamp(level, 0, MOST));
  kept.keep(Object.fromEntries(volumes));
}
