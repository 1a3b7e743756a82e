import { hook } from '../engine/core/hook';
import { booleanSchema } from '../engine/core/schemas';
import { audio, initAudio } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';
import { storedValue } from './device';

const storedMute = storedValue('trv-mute', booleanSchema, false);

/** Turns the sound off or on, and stores the choice for the next visit. */
export const setMuted = hook((muted: boolean): void => {
  audio.muted = muted;
  storedMute.write(muted);
  if (muted) return;
  initAudio();
  sfx.pickup();
});

export const toggleSound = () => setMuted(!audio.muted);

/** Applies the choice that the player made at an earlier visit: sound on or off. */
export function restoreMuted(): void {
  audio.muted = storedMute.read();
}
