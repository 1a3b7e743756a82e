import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { audio, initAudio } from '../../engine/sound/audio';
import { isNight } from '../../farm/clock';
import { setMuted } from '../mute';
import { settings, volumeToGain } from '../settings';

interface Track {
  id: string;
  name: string;
  /** name for narrow screens */
  shortName: string;
  file: string;
}

const createTrack = (id: string, name: string, shortName: string, file: string): Track => ({
  id,
  name,
  shortName,
  file: `audio/musica/${file}.mp3`,
});

/** All tracks, in the order in which they are played. */
export const MUSIC: readonly Track[] = [
  createTrack('girassois', 'Campo de girassóis', 'Girassóis', 'campo-de-girassois'),
  createTrack('vovo', 'Chá com a vovó', 'Chá da vovó', 'cha-com-a-vovo'),
];

/** Factor that keeps the music quieter than the effects. */
const MUSIC_BASE = 0.5;

export const music = {
  /** created when the music first starts */
  audioElement: null as HTMLAudioElement | null,
  /** controls the volume, because iOS ignores the audio element's own volume */
  volumeNode: null as GainNode | null,
  /** id of the loaded track */
  trackId: '',
  /** index in `MUSIC` while all tracks are played in turn */
  trackIndex: 0,
  /** true if playing was requested, and the browser hasn't refused */
  isStarted: false,
  /** true while the browser hasn't answered the request to play */
  pending: false,
  /** true if the file failed to load: there is no music until the player chooses a track */
  broken: false,
  /** true if the music was playing when the page was hidden */
  shouldResume: false,
};

const trackIndexOf = (id: string) =>
  Math.max(
    0,
    MUSIC.findIndex((row) => row.id === id),
  );

if (!MUSIC.some(({ id }) => id === settings.track)) settings.track = 'todas';

/** Returns the track that should play now. */
export function musicTrack(): Track {
  const index =
    settings.track === 'todas' ? music.trackIndex % MUSIC.length : trackIndexOf(settings.track);
  return MUSIC[index] as Track;
}

/** Called when another track was loaded, or when the music has started or stopped. */
export const musicChanged = hook((): void => {});

/** Asks the browser to play. It refuses until the first click, tap or key press; `armMusic` then asks again. */
export function playMusic(): void {
  const { audioElement, pending: isPlayPending, broken: hasFailed } = music;
  if (!audioElement || isPlayPending || hasFailed) return;
  music.pending = true;
  const { trackId: requestedTrackId } = music;
  const handlePlayResult = (wasRefused: boolean) => {
    // another track was loaded in the meantime, with a request of its own
    if (requestedTrackId !== music.trackId) return;
    music.pending = false;
    if (wasRefused) music.isStarted = false;
    // the sound was muted or the page hidden before the browser answered
    if (audio.isInBackground || isMusicOff()) audioElement.pause();
    musicChanged();
  };
  audioElement.play().then(
    () => handlePlayResult(false),
    (error: DOMException) => handlePlayResult(error.name === 'NotAllowedError'),
  );
}

function loadTrack() {
  const { audioElement } = music;
  if (!audioElement) return;
  audioElement.loop = settings.track !== 'todas';
  const { id, file } = musicTrack();
  if (music.trackId !== id || audioElement.error) {
    music.trackId = id;
    audioElement.src = file;
    // the answer to the previous track's request will be ignored
    music.pending = false;
  }
  playMusic();
  musicChanged();
}

/** Starts the music. Browsers allow it only after the player's first click, tap or key. */
export function startMusic(): void {
  if (!music.audioElement) {
    initAudio();
    const { ctx } = audio;
    if (!ctx) return;
    const audioElement = new Audio();
    audioElement.preload = 'auto';
    music.volumeNode = new GainNode(ctx, { gain: 0 });
    ctx.createMediaElementSource(audioElement).connect(music.volumeNode).connect(ctx.destination);
    audioElement.addEventListener('ended', () => {
      music.trackIndex = (music.trackIndex + 1) % MUSIC.length;
      loadTrack();
    });
    audioElement.addEventListener('error', () => {
      music.broken = true;
      musicChanged();
    });
    music.audioElement = audioElement;
  }
  music.isStarted = true;
  loadTrack();
}

/** Chooses a track, or "todas" to play all of them in turn, from the current one on. */
export function setTrack(id: string): void {
  settings.track = id;
  music.trackIndex = trackIndexOf(id === 'todas' ? music.trackId : id);
  music.broken = false;
  if (music.audioElement) {
    music.isStarted = true;
    loadTrack();
  } else startMusic();
}

const isMusicOff = () => audio.muted || settings.music <= 0;

/** Fades the music to its volume, which depends on the settings and the time of day. Runs every frame. */
export function updateMusic(dt: number): void {
  const { audioElement, volumeNode, isStarted } = music;
  if (!audioElement || !volumeNode || audio.isInBackground) return;
  if (isMusicOff()) {
    if (!audioElement.paused) audioElement.pause();
    return;
  }
  if (audioElement.paused && isStarted) playMusic();
  const isNightNow = game.state !== 'menu' && isNight();
  const targetVolume = volumeToGain(settings.music) * MUSIC_BASE * (isNightNow ? 0.75 : 1);
  const difference = targetVolume - volumeNode.gain.value;
  if (Math.abs(difference) > 0.001) volumeNode.gain.value += difference * Math.min(1, 2 * dt);
}

/** Events after which browsers allow sound. A touch counts only when it ends. */
const SOUND_UNLOCK_EVENTS = ['mousedown', 'touchend', 'click', 'keydown'];

/** Starts sound and music at the player's first click, tap or key, before other listeners handle it. */
export function armMusic(): void {
  const unlockSound = () => {
    initAudio();
    if (!music.isStarted && !audio.muted) startMusic();
  };
  for (const eventName of SOUND_UNLOCK_EVENTS)
    window.addEventListener(eventName, unlockSound, true);
  // the player may have clicked already, while the game was loading
  if (navigator.userActivation?.hasBeenActive) unlockSound();
}

setMuted.after((_, muted) => {
  if (!muted && !music.isStarted) startMusic();
  musicChanged();
});
