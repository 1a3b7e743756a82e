import { hook } from '../engine/core/hook';
import { flag } from '../engine/core/outside';
import { audio, initAudio } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';
import { remembered } from './device';

const kept = remembered('trv-mute', flag, false);

/** Turns the sound off or on, now and on the next visit. Whoever shows it follows. */
export const setMuted = hook((muted: boolean): void => {
  audio.muted = muted;
  kept.keep(muted);
  if (muted) return;
  initAudio();
  sfx.pickup();
});

export const toggleSound = () => setMuted(!audio.muted);

/** The sound as it was left on this device. */
export function recallSound(): void {
  audio.muted = kept.read();
}
