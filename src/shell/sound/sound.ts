import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { settings, vol } from '../settings';
import { updateCreatureSounds } from './creatures';
import { fires, updateFireSounds } from './fires';
import { updateMusic } from './music';
import { updateNature } from './nature';

/** Volumes that were last set for effects and ambient sounds. */
const now = { sfx: -1, amb: -1 };

/** Updates music and ambient sounds. Runs every frame. */
export function updateSound(dt: number): void {
  if (audio.bgPaused) return;
  updateMusic(dt);
  const { ctx, muted } = audio;
  if (!ctx) return;
  for (const way of ['sfx', 'amb'] as const) {
    const level = muted ? 0 : settings[way]; // also silences what is already playing, such as a voice
    if (now[way] === level) continue;
    now[way] = level;
    audio[way]?.gain.setTargetAtTime(vol(level), ctx.currentTime, 0.05);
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
