import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { audio, initAudio } from '../../engine/sound/audio';
import { isNight } from '../../farm/clock';
import { setMuted } from '../mute';
import { settings, vol } from '../settings';

interface Track {
  id: string;
  name: string;
  /** name for narrow screens */
  short: string;
  file: string;
}

const track = (id: string, name: string, short: string, file: string): Track => ({
  id,
  name,
  short,
  file: `audio/musica/${file}.mp3`,
});

/** All tracks, in the order in which they are played. */
export const MUSIC: readonly Track[] = [
  track('girassois', 'Campo de girassóis', 'Girassóis', 'campo-de-girassois'),
  track('vovo', 'Chá com a vovó', 'Chá da vovó', 'cha-com-a-vovo'),
];

/** Factor that keeps the music quieter than the effects. */
const MUSIC_BASE = 0.5;

export const music = {
  /** created when the music first starts */
  el: null as HTMLAudioElement | null,
  /** controls the volume, since iOS ignores that of the audio element */
  gain: null as GainNode | null,
  /** id of the loaded track */
  id: '',
  /** index in `MUSIC` while all tracks are played in turn */
  idx: 0,
  /** playing was requested, and the browser hasn't refused */
  started: false,
  /** the browser hasn't answered the request yet */
  pending: false,
  /** the file failed to load: no music until the player chooses a track */
  broken: false,
  /** it was playing when the page was hidden */
  resume: false,
};

const place = (id: string) =>
  Math.max(
    0,
    MUSIC.findIndex((row) => row.id === id),
  );

if (!MUSIC.some(({ id }) => id === settings.track)) settings.track = 'todas';

/** Returns the track that should play now. */
export function musicTrack(): Track {
  const at = settings.track === 'todas' ? music.idx % MUSIC.length : place(settings.track);
  return MUSIC[at] as Track;
}

/** Called when another track was loaded, or when the music has started or stopped. */
export const musicChanged = hook((): void => {});

/** Asks the browser to play. It refuses before the player's first click, tap or key, which then asks again. */
export function playMusic(): void {
  const { el, pending, broken } = music;
  if (!el || pending || broken) return;
  music.pending = true;
  const { id } = music;
  const handleAnswer = (refused: boolean) => {
    // another track was loaded in the meantime, with a request of its own
    if (id !== music.id) return;
    music.pending = false;
    if (refused) music.started = false;
    // the sound was muted or the page hidden before the browser answered
    if (audio.bgPaused || isSilent()) el.pause();
    musicChanged();
  };
  el.play().then(
    () => handleAnswer(false),
    (error: DOMException) => handleAnswer(error.name === 'NotAllowedError'),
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
    // the answer to the previous track's request will be ignored
    music.pending = false;
  }
  playMusic();
  musicChanged();
}

/** Starts the music. Browsers allow it only after the player's first click, tap or key. */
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
      musicChanged();
    });
    music.el = el;
  }
  music.started = true;
  loadTrack();
}

/** Chooses a track, or "todas" to play all of them in turn, from the current one on. */
export function setTrack(id: string): void {
  settings.track = id;
  music.idx = place(id === 'todas' ? music.id : id);
  music.broken = false;
  if (music.el) {
    music.started = true;
    loadTrack();
  } else startMusic();
}

const isSilent = () => audio.muted || settings.music <= 0;

/** Fades the music to its volume, which depends on the settings and the time of day. Runs every frame. */
export function updateMusic(dt: number): void {
  const { el, gain, started } = music;
  if (!el || !gain || audio.bgPaused) return;
  if (isSilent()) {
    if (!el.paused) el.pause();
    return;
  }
  if (el.paused && started) playMusic();
  const night = game.state !== 'menu' && isNight();
  const targetVolume = vol(settings.music) * MUSIC_BASE * (night ? 0.75 : 1);
  const difference = targetVolume - gain.gain.value;
  if (Math.abs(difference) > 0.001) gain.gain.value += difference * Math.min(1, 2 * dt);
}

/** Events after which browsers allow sound. A touch counts only when it ends. */
const UNLOCK_EVENTS = ['mousedown', 'touchend', 'click', 'keydown'];

/** Starts sound and music at the player's first click, tap or key, before other listeners handle it. */
export function armMusic(): void {
  const wake = () => {
    initAudio();
    if (!music.started && !audio.muted) startMusic();
  };
  for (const eventName of UNLOCK_EVENTS) window.addEventListener(eventName, wake, true);
  if (navigator.userActivation?.hasBeenActive) wake(); // the player has already clicked while the game was loading
}

setMuted.after((_, muted) => {
  if (!muted && !music.started) startMusic();
  musicChanged();
});
