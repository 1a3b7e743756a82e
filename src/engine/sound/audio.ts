import { clamp } from '../core/maths';
import { playerEffect } from '../core/shown';

/** The audio graph: every sound runs through it to the speakers. */
export const audio = {
  /** null until the player first touches the page or presses a key */
  ctx: null as AudioContext | null,
  master: null as GainNode | null,
  /** input for effects beside the player, raised over the music; leads to `sfx`, as do sounds from farther away */
  here: null as AudioNode | null,
  /** volume of the sound effects; leads to `master` */
  sfx: null as GainNode | null,
  /** volume of the ambient sounds; leads to `master` */
  amb: null as GainNode | null,
  /** two seconds of white noise */
  noiseBuf: null as AudioBuffer | null,
  muted: false,
  /** the game is in the background: no new sound starts */
  bgPaused: false,
};

/** Resumes the sound after a pause or a phone call. Does nothing while the game is paused. */
export function resumeAudio(): void {
  const { ctx, bgPaused } = audio;
  if (ctx && !bgPaused && ctx.state !== 'running') ctx.resume().catch(() => {});
}

/** Compressor settings for sounds beside the player: fast enough for one stroke of the hoe after another. */
const NEAR_COMPRESSOR = { threshold: -46, ratio: 5, knee: 6, attack: 0.001, release: 0.1 };

/** Builds the audio graph. */
export function buildAudioGraph(ctx: BaseAudioContext) {
  const gain = (into: AudioNode, value: number) => {
    const node = new GainNode(ctx, { gain: value });
    node.connect(into);
    return node;
  };
  // raises quiet sounds over the music, and prevents clipping when many play at once
  const compressor = new DynamicsCompressorNode(ctx, { threshold: -30, ratio: 5 });
  compressor.connect(ctx.destination);
  const master = gain(compressor, 0.5);
  const sfx = gain(master, 1);
  // raises quiet sounds, such as a coin or a hoe, to the level of a falling tree; before the volume that the player
  // sets, so that it keeps its full range
  const here = new DynamicsCompressorNode(ctx, NEAR_COMPRESSOR);
  here.connect(gain(sfx, 1.5));
  const noiseBuf = ctx.createBuffer(1, Math.floor(ctx.sampleRate * 2), ctx.sampleRate);
  const samples = noiseBuf.getChannelData(0);
  for (let i = 0; i < samples.length; i++) samples[i] = Math.random() * 2 - 1;
  return { master, here, sfx, amb: gain(master, 1), noiseBuf };
}

/** Turns the sound on. Browsers allow that only after a touch or a key press. If it fails, the game is silent. */
export function initAudio(): void {
  if (audio.ctx) {
    resumeAudio();
    return;
  }
  try {
    const ctx = new AudioContext();
    Object.assign(audio, buildAudioGraph(ctx), { ctx });
  } catch {
    // this device can't play sound
  }
}

/** Number of sounds that play or are scheduled, and its maximum. */
let soundCount = 0;
const MAX_SOUNDS = 100;
/** Maximum duration of a sound, and maximum delay, in seconds. */
const MAX_SECONDS = 10;
const limitSeconds = (seconds: number) => clamp(seconds, 0, MAX_SECONDS);

/** Returns the context and the output for a new sound, or null if the sound is off or too many sounds play already. */
export function voice(out: AudioNode | null | undefined) {
  const { muted, bgPaused } = audio;
  const into = out ?? audio.here;
  if (!audio.ctx || !into || muted || bgPaused) return null;
  // a recording has its own context, and doesn't count: nobody hears it yet
  const { context: ctx } = into;
  return ctx !== audio.ctx || soundCount < MAX_SOUNDS ? { ctx, into } : null;
}

const ended = () => void soundCount--;
/** Counts a sound as playing until it ends. Call it only when the end is scheduled. */
export function countSound(source: AudioScheduledSourceNode): void {
  soundCount++;
  source.onended = ended;
}

/** Sets the volume over time: `vol` at t0, falling to silence. With `attack`, it rises quickly first. */
function fade(gain: AudioParam, vol: number, t0: number, dur: number, attack: boolean) {
  if (attack) {
    gain.setValueAtTime(0.0001, t0);
    gain.exponentialRampToValueAtTime(vol, t0 + 0.01);
  } else gain.setValueAtTime(vol, t0);
  gain.exponentialRampToValueAtTime(0.0001, t0 + dur);
}

/** Plays a note: frequency in Hz, duration in seconds, waveform, volume, Hz to glide to, delay in seconds. */
export const tone = playerEffect(
  'tone',
  (
    f: number,
    seconds: number,
    type: OscillatorType = 'sine',
    vol?: number,
    f2?: number,
    delay = 0,
    out?: AudioNode | null,
  ): void => {
    const to = voice(out);
    if (!to) return;
    const t0 = to.ctx.currentTime + limitSeconds(delay);
    const dur = limitSeconds(seconds);
    const note = new OscillatorNode(to.ctx, { type });
    note.frequency.setValueAtTime(f, t0);
    if (f2) note.frequency.exponentialRampToValueAtTime(Math.max(f2, 1), t0 + dur);
    const gain = new GainNode(to.ctx);
    fade(gain.gain, vol || 0.2, t0, dur, true);
    note.connect(gain).connect(to.into);
    note.start(t0);
    note.stop(t0 + dur + 0.03);
    countSound(note);
  },
);

/** Plays a burst of filtered noise. Unlike in `tone`, the output comes before the delay. */
export const noise = playerEffect(
  'noise',
  (
    seconds: number,
    vol: number,
    freq: number,
    q?: number,
    f2?: number,
    out?: AudioNode | null,
    delay = 0,
  ): void => {
    const to = voice(out);
    if (!to) return;
    const t0 = to.ctx.currentTime + limitSeconds(delay);
    const dur = limitSeconds(seconds);
    const hiss = new AudioBufferSourceNode(to.ctx, { buffer: audio.noiseBuf });
    const band = new BiquadFilterNode(to.ctx, { type: 'bandpass', Q: q || 1 });
    band.frequency.setValueAtTime(freq, t0);
    if (f2) band.frequency.exponentialRampToValueAtTime(f2, t0 + dur);
    const gain = new GainNode(to.ctx);
    fade(gain.gain, vol, t0, dur, false);
    hiss.connect(band).connect(gain).connect(to.into);
    hiss.start(t0, Math.random() * Math.max(0, 1.9 - dur));
    hiss.stop(t0 + dur + 0.03);
    countSound(hiss);
  },
);
