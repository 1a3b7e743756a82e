import { hook } from '../engine/core/hook';
import { audio, initAudio } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';
import { readText, writeText } from './device';

const KEY = 'trv-mute';

/** Turns the sound off or on, now and on the next visit. Whoever shows it follows. */
export const setMuted = hook((muted: boolean): void => {
  audio.muted = muted;
  writeText(KEY, muted ? '1' : '0');
  if (muted) return;
  initAudio();
  sfx.pickup();
});

export const toggleSound = () => setMuted(!audio.muted);

/** The sound as it was left on this device. */
export function recallSound(): void {
  audio.muted = readText(KEY) === '1';
}
