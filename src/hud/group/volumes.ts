import { clamp } from '../../engine/core/maths';
import { finiteNumber, recordSkippingInvalid } from '../../engine/core/schemas';
import { chosenVolume } from '../../online/voice/voice';
import { storedValue } from '../../shell/device';

/** Maximum volume; 1 leaves a voice as it is. */
const MAX_VOLUME = 1.5;

/** The volume that this player has chosen for each friend's voice, by the friend's account id; 1 if missing. */
const savedVolumes = storedValue(
  'trv-vol-turma',
  recordSkippingInvalid(finiteNumber(0, MAX_VOLUME)),
  {},
);
const volumes = new Map(Object.entries(savedVolumes.read()));

export const turmaVol = (id: number): number => volumes.get(`${id}`) ?? 1;
chosenVolume.answer(turmaVol);

export function setVolume(id: number, volume: number): void {
  volumes.set(`${id}`, clamp(volume, 0, MAX_VOLUME));
  savedVolumes.write(Object.fromEntries(volumes));
}
