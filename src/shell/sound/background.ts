import { audio, resumeAudio } from '../../engine/sound/audio';
import { settings } from '../settings';
import { music, playMusic } from './music';

/** A page that nobody sees is silent. */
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

document.addEventListener('visibilitychange', () => bgAudio(document.hidden));
window.addEventListener('pagehide', () => bgAudio(true));
window.addEventListener('pageshow', () => bgAudio(document.hidden));
