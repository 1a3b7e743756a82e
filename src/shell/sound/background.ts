import { audio, resumeAudio } from '../../engine/sound/audio';
import { multiplayerRole } from '../../farm/deed';
import { touch, updatePhoneOrientation } from '../controls/touch';
import { settings } from '../settings';
import { music, playMusic } from './music';

/** Pauses all sound while the game can't be seen, and resumes it afterwards. */
export function bgAudio(hidden: boolean): void {
  if (hidden === audio.isInBackground) return;
  audio.isInBackground = hidden;
  const { ctx } = audio;
  const { audioElement } = music;
  if (hidden) {
    music.shouldResume = !!audioElement && !audioElement.paused;
    audioElement?.pause();
    if (ctx?.state === 'running') ctx.suspend().catch(() => {});
    return;
  }
  resumeAudio();
  if (music.shouldResume && !audio.muted && settings.music > 0) playMusic();
  music.shouldResume = false;
}

/**
 * Pauses the sound while the page is hidden, and resumes it afterwards. Also pauses it while a phone is held upright,
 * because the game pauses then, and asks the player to turn the phone. Only a shared farm goes on, with its sound.
 */
const updateSoundPause = () => bgAudio(document.hidden || (touch.isUpright && !multiplayerRole()));
document.addEventListener('visibilitychange', updateSoundPause);
window.addEventListener('pagehide', () => bgAudio(true));
window.addEventListener('pageshow', updateSoundPause);
updatePhoneOrientation.after(updateSoundPause);
updateSoundPause();
