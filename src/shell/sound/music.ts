import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { audio, initAudio } from '../../engine/sound/audio';
import { isNight } from '../../farm/clock';
import { setMuted } from '../mute';
import { settings, vol } from '../settings';

interface Track {
  id: string;
  name: string;
  /** for narrow screens */
  short: string;
  file: string;
}

const track = (id: string, name: string, short: string, file: string): Track => ({
  id,
  name,
  short,
  file: `audio/musica/${file}.mp3`,
});

/** In the order of play. */
export const MUSIC: readonly Track[] = [
  track('girassois', 'Campo de girassóis', 'Girassóis', 'campo-de-girassois'),
  track('vovo', 'Chá com a vovó', 'Chá da vovó', 'cha-com-a-vovo'),
];

/** Music lies under the effects. */
const MUSIC_BASE = 0.5;

export const music = {
  /** made once, at the first start */
  el: null as HTMLAudioElement | null,
  /** how loud it is: phones of one maker pay no heed to the element's own volume */
  gain: null as GainNode | null,
  /** the track that it holds */
  id: '',
  /** place in the row of all tracks */
  idx: 0,
  /** a start was asked for, and not refused */
  started: false,
  /** the browser has yet to answer */
  pending: false,
  /** the file didn't load: silence until the player chooses a track */
  broken: false,
  /** it played when the page went to the background */
  resume: false,
};

const place = (id: string) =>
  Math.max(
    0,
    MUSIC.findIndex((row) => row.id === id),
  );

if (!MUSIC.some(({ id }) => id === settings.track)) settings.track = 'todas';

/** What is to play now. */
export function musicTrack(): Track {
  const at = settings.track === 'todas' ? music.idx % MUSIC.length : place(settings.track);
  return MUSIC[at] as Track;
}

/** Another track was loaded, or the music has started or stopped: whoever shows it follows. */
export const nowPlaying = hook((): void => {});

/** Asks the browser to play; it refuses before the first touch or key, and the next one asks again. */
export function playMusic(): void {
  const { el, pending, broken } = music;
  if (!el || pending || broken) return;
  music.pending = true;
  const { id } = music;
  const answered = (refused: boolean) => {
    // another track was loaded meanwhile: its own answer counts
    if (id !== music.id) return;
    music.pending = false;
    if (refused) music.started = false;
    // muted, or hidden, while the browser thought about it
    if (audio.bgPaused || silent()) el.pause();
    nowPlaying();
  };
  el.play().then(
    () => answered(false),
    (error: DOMException) => answered(error.name === 'NotAllowedError'),
  );
}

function loadTrack() {
  const { el } = music;
  if (!el) return;
  el.loop = settings.track !== 'todas';
  const { id, file } = musicTrack();
  if (music.id !== id) {
    music.id = id;
    el.src = file;
    // a request for the track before is answered by nobody
    music.pending = false;
  }
  playMusic();
  nowPlaying();
}

/** Starts the music, from a touch or a key. */
export function startMusic(): void {
  if (!music.el) {
    initAudio();
    const { ctx } = audio;
    if (!ctx) return;
    const el = new Audio();
    el.preload = 'auto';
    music.gain = new GainNode(ctx, { gain: 0 });
    ctx.createMediaElementSource(el).connect(music.gain).connect(ctx.destination);
    el.addEventListener('ended', () => {
      music.idx = (music.idx + 1) % MUSIC.length;
      loadTrack();
    });
    el.addEventListener('error', () => {
      music.broken = true;
      nowPlaying();
    });
    music.el = el;
  }
  music.started = true;
  loadTrack();
}

/** Chooses one track, or "todas" in turn, which go on from the one that plays. */
export function setTrack(id: string): void {
  settings.track = id;
  music.idx = place(id === 'todas' ? music.id : id);
  music.broken = false;
  if (music.el) {
    music.started = true;
    loadTrack();
  } else startMusic();
}

const silent = () => audio.muted || settings.music <= 0;

/** Follows mute, volume and night, gently. */
export function updateMusic(dt: number): void {
  const { el, gain, started } = music;
  if (!el || !gain || audio.bgPaused) return;
  if (silent()) {
    if (!el.paused) el.pause();
    return;
  }
  if (el.paused && started) playMusic();
  const night = game.state !== 'menu' && isNight();
  const wanted = vol(settings.music) * MUSIC_BASE * (night ? 0.75 : 1);
  const off = wanted - gain.gain.value;
  if (Math.abs(off) > 0.001) gain.gain.value += off * Math.min(1, 2 * dt);
}

/** What browsers take for a wish of the player's: a finger counts only as it leaves the glass. */
const WISHES = ['mousedown', 'touchend', 'click', 'keydown'];

/** Sound and music begin with the first touch or key, ahead of whatever else it does. */
export function armMusic(): void {
  const wake = () => {
    initAudio();
    if (!music.started && !audio.muted) startMusic();
  };
  for (const wish of WISHES) window.addEventListener(wish, wake, true);
  if (navigator.userActivation?.hasBeenActive) wake(); // he was faster than the music
}

setMuted.after((_, muted) => {
  if (!muted && !music.started) startMusic();
  nowPlaying();
});
