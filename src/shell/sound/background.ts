import { audio, resumeAudio } from '../../engine/sound/audio';
import { netMode } from '../../farm/deed';
import { touch, updateUpright } from '../controls/touch';
import { settings } from '../settings';
import { music, playMusic } from './music';

/** Pauses all sound while the game can't be seen, and resumes it afterwards. */
export function bgAudio(hidden: boolean): void {
  if (hidden === audio.bgPaused) return;
  audio.bgPaused = hidden;
  const { ctx } = audio;
  const { el } = music;
  if (hidden) {
    music.resume = !!el && !el.paused;
    el?.pause();
    if (ctx?.state === 'running') ctx.suspend().catch(() => {});
    return;
  }
  resumeAudio();
  if (music.resume && !audio.muted && settings.music > 0) playMusic();
  music.resume = false;
}

/** A phone held upright shows no game, so it is silent, too, except on a shared farm, which goes on. */
const updatePause = () => bgAudio(document.hidden || (touch.upright && !netMode()));
document.addEventListener('visibilitychange', updatePause);
window.addEventListener('pagehide', () => bgAudio(true));
window.addEventListener('pageshow', updatePause);
updateUpright.after(updatePause);
updatePause();
