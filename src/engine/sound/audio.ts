import { clamp } from '../core/maths';
import { shown } from '../core/shown';

/** The way of every sound to the speakers. */
export const audio = {
  /** none until the first touch or key */
  ctx: null as AudioContext | null,
  master: null as GainNode | null,
  /** what happens right here, lifted over the music, into sfx; a sound from elsewhere goes into sfx by its own way */
  here: null as AudioNode | null,
  /** effects, into master */
  sfx: null as GainNode | null,
  /** the surroundings, into master */
  amb: null as GainNode | null,
  /** two seconds of white noise */
  noiseBuf: null as AudioBuffer | null,
  muted: false,
  /** nobody sees the game: nothing new starts to sound */
  bgPaused: false,
};

/** Lets the sound go on after a pause, be it the game's or, as with a call, the phone's; not within the game's. */
export function resumeAudio(): void {
  const { ctx, bgPaused } = audio;
  if (ctx && !bgPaused && ctx.state !== 'running') ctx.resume().catch(() => {});
}

/** Quick enough for a stroke of the hoe, and over before the next. */
const HERE = { threshold: -46, ratio: 5, knee: 6, attack: 0.001, release: 0.1 };

/** Lays the ways of all sounds to the speakers. */
export function layWays(ctx: BaseAudioContext) {
  const gain = (into: AudioNode, value: number) => {
    const node = new GainNode(ctx, { gain: value });
    node.connect(into);
    return node;
  };
  // lifts what is soft over the music, and keeps many at once from clipping
  const lift = new DynamicsCompressorNode(ctx, { threshold: -30, ratio: 5 });
  lift.connect(ctx.destination);
  const master = gain(lift, 0.5);
  const sfx = gain(master, 1);
  // a coin and a hoe are soft beside a falling tree: before the player's volume, so that it keeps its range
  const here = new DynamicsCompressorNode(ctx, HERE);
  here.connect(gain(sfx, 1.5));
  const noiseBuf = ctx.createBuffer(1, Math.floor(ctx.sampleRate * 2), ctx.sampleRate);
  const samples = noiseBuf.getChannelData(0);
  for (let i = 0; i < samples.length; i++) samples[i] = Math.random() * 2 - 1;
  return { master, here, sfx, amb: gain(master, 1), noiseBuf };
}

/** Starts the sound; browsers allow it only from a touch or a key. Without it the game is silent. */
export function initAudio(): void {
  if (audio.ctx) {
    resumeAudio();
    return;
  }
  try {
    const ctx = new AudioContext();
    Object.assign(audio, layWays(ctx), { ctx });
  } catch {
    // no audio engine on this device
  }
}

/** Sounds that have begun, or wait for their moment, and how many there may be. */
let sounding = 0;
const MOST = 100;
/** Seconds that a sound may take, and those that it may wait. */
const LONGEST = 10;
const bounded = (seconds: number) => clamp(seconds, 0, LONGEST);

/** The context and the output for a new sound, or none while everything is silent or too much sounds. */
export function voice(out: AudioNode | null | undefined) {
  const { muted, bgPaused } = audio;
  const into = out ?? audio.here;
  if (!audio.ctx || !into || muted || bgPaused) return null;
  // a recording has a context of its own, and isn't heard yet
  const { context: ctx } = into;
  return ctx !== audio.ctx || sounding < MOST ? { ctx, into } : null;
}

const ended = () => void sounding--;
/** Counts a sound until it has ended. Called once it is sure to: with its end set. */
export function counted(source: AudioScheduledSourceNode): void {
  sounding++;
  source.onended = ended;
}

/** As loud as `vol` from t0 on, with `attack` after a short rise, and silent at the end. */
function fade(gain: AudioParam, vol: number, t0: number, dur: number, attack: boolean) {
  if (attack) {
    gain.setValueAtTime(0.0001, t0);
    gain.exponentialRampToValueAtTime(vol, t0 + 0.01);
  } else gain.setValueAtTime(vol, t0);
  gain.exponentialRampToValueAtTime(0.0001, t0 + dur);
}

/** One note: Hz, seconds, waveform, volume, Hz to glide to, seconds to wait. */
export const tone = shown(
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
    const t0 = to.ctx.currentTime + bounded(delay);
    const dur = bounded(seconds);
    const note = new OscillatorNode(to.ctx, { type });
    note.frequency.setValueAtTime(f, t0);
    if (f2) note.frequency.exponentialRampToValueAtTime(Math.max(f2, 1), t0 + dur);
    const gain = new GainNode(to.ctx);
    fade(gain.gain, vol || 0.2, t0, dur, true);
    note.connect(gain).connect(to.into);
    note.start(t0);
    note.stop(t0 + dur + 0.03);
    counted(note);
  },
);

/** One burst of filtered noise; unlike in `tone`, the output comes before the wait. */
export const noise = shown(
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
    const t0 = to.ctx.currentTime + bounded(delay);
    const dur = bounded(seconds);
    const hiss = new AudioBufferSourceNode(to.ctx, { buffer: audio.noiseBuf });
    const band = new BiquadFilterNode(to.ctx, { type: 'bandpass', Q: q || 1 });
    band.frequency.setValueAtTime(freq, t0);
    if (f2) band.frequency.exponentialRampToValueAtTime(f2, t0 + dur);
    const gain = new GainNode(to.ctx);
    fade(gain.gain, vol, t0, dur, false);
    hiss.connect(band).connect(gain).connect(to.into);
    hiss.start(t0, Math.random() * Math.max(0, 1.9 - dur));
    hiss.stop(t0 + dur + 0.03);
    counted(hiss);
  },
);
