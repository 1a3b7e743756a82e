import { clamp } from '../../engine/core/maths';
import { finiteNumber, recordSkippingInvalid } from '../../engine/core/schemas';
import { volumeChosenFor } from '../../online/voice/voice';
import { storedValue } from '../../shell/device';

/** Maximum volume; 1 leaves a voice as it is. */
const MAX_VOLUME = 1.5;

/** The volume that this player has chosen for each friend's voice, by the friend's account id; 1 if missing. */
const savedVolumes = storedValue(
  'trv-vol-turma',
  recordSkippingInvalid(finiteNumber(0, MAX_VOLUME)),
  {},
);
const friendVolumes = new Map(Object.entries(savedVolumes.read()));

export const turmaVol = (id: number): number => friendVolumes.get(`${id}`) ?? 1;
volumeChosenFor.answer(turmaVol);

export function setVolume(id: number, volume: number): void {
  friendVolumes.set(`${id}`, clamp(volume, 0, MAX_VOLUME));
  savedVolumes.write(Object.fromEntries(friendVolumes));
}
