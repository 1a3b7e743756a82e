import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { settings, volumeToGain } from '../settings';
import { updateCreatureSounds } from './creatures';
import { fires, updateFireSounds } from './fires';
import { updateMusic } from './music';
import { updateNature } from './nature';

/** The volumes last applied to effects and ambient sounds. */
const lastVolumes = { sfx: -1, amb: -1 };

/** Updates music and ambient sounds. Runs every frame. */
export function updateSound(dt: number): void {
  if (audio.isInBackground) return;
  updateMusic(dt);
  const { ctx, muted } = audio;
  if (!ctx) return;
  for (const channel of ['sfx', 'amb'] as const) {
    // a volume of 0 also silences sounds that have already begun, such as a character's speech
    const volume = muted ? 0 : settings[channel];
    if (lastVolumes[channel] === volume) continue;
    lastVolumes[channel] = volume;
    audio[channel]?.gain.setTargetAtTime(volumeToGain(volume), ctx.currentTime, 0.05);
  }
  if (muted) {
    // the sounds of fires fade out and are then removed
    if (fires.size) updateFireSounds(dt);
    return;
  }
  updateNature(dt);
  if (game.state === 'menu') return;
  updateFireSounds(dt);
  updateCreatureSounds(dt);
}
