import { audio, countSound, voice } from './audio';

interface Sound {
  /** frequency in Hz, and the frequency that it glides to */
  f: number;
  f2?: number;
  /** duration and delay in seconds */
  dur: number;
  delay?: number;
  /** maximum volume, and seconds until it is reached */
  vol: number;
  att?: number;
  /** output, if it isn't the usual one for effects */
  out?: AudioNode | null | undefined;
}

export interface Note extends Sound {
  type?: OscillatorType;
  /** share of `dur` for which the volume stays at its maximum */
  hold?: number;
  /** low-pass filter: its cutoff frequency in Hz, the frequency that it glides to, and its resonance */
  lp?: number;
  lp2?: number;
  q?: number;
  /** vibrato: its frequency and its depth, both in Hz */
  vib?: number;
  vibAmt?: number;
}

export interface Hiss extends Sound {
  type?: BiquadFilterType;
  q?: number;
}

/** Volumes change exponentially, which is impossible from or to 0: they begin and end here. */
const SILENT = 0.0001;

function glide(param: AudioParam, from: number, to: number | undefined, t0: number, dur: number) {
  param.setValueAtTime(from, t0);
  if (to) param.exponentialRampToValueAtTime(Math.max(1, to), t0 + dur);
}

function setVolume(gain: AudioParam, { vol, dur }: Sound, t0: number, att: number, held: number) {
  gain.setValueAtTime(SILENT, t0);
  gain.exponentialRampToValueAtTime(vol, t0 + att);
  if (held) gain.setValueAtTime(vol, t0 + held);
  gain.exponentialRampToValueAtTime(SILENT, t0 + dur);
}

/** Plays a note. */
export function osc(note: Note): void {
  const to = voice(note.out);
  if (!to) return;
  const { ctx, into } = to;
  const { f, f2, dur, type = 'sine', att = 0.01, hold, lp, lp2, q = 0.8, vib, delay = 0 } = note;
  const t0 = ctx.currentTime + delay;
  const end = t0 + dur + 0.05;
  const source = new OscillatorNode(ctx, { type });
  glide(source.frequency, f, f2, t0, dur);
  let last: AudioNode = source;
  if (lp) {
    const filter = new BiquadFilterNode(ctx, { type: 'lowpass', Q: q });
    glide(filter.frequency, lp, lp2, t0, 0.6 * dur);
    last = source.connect(filter);
  }
  if (vib) {
    const vibrato = new OscillatorNode(ctx, { frequency: vib });
    const depth = new GainNode(ctx, { gain: note.vibAmt ?? 4 });
    vibrato.connect(depth).connect(source.frequency);
    vibrato.start(t0);
    vibrato.stop(end);
  }
  const gain = new GainNode(ctx, { gain: 0 });
  setVolume(gain.gain, note, t0, att, hold ? Math.max(att + 0.005, dur * hold) : 0);
  last.connect(gain).connect(into);
  source.start(t0);
  source.stop(end);
  countSound(source);
}

/** Plays a burst of filtered noise. */
export function nz(hiss: Hiss): void {
  const to = voice(hiss.out);
  if (!to) return;
  const { ctx, into } = to;
  const { f, f2, dur, type = 'bandpass', q = 1, att = 0.004, delay = 0 } = hiss;
  const t0 = ctx.currentTime + delay;
  const source = new AudioBufferSourceNode(ctx, { buffer: audio.noiseBuf });
  const filter = new BiquadFilterNode(ctx, { type, Q: q });
  glide(filter.frequency, f, f2, t0, dur);
  const gain = new GainNode(ctx, { gain: 0 });
  setVolume(gain.gain, hiss, t0, att, 0);
  source.connect(filter).connect(gain).connect(into);
  // begins at a random point of the noise, so that two bursts rarely sound alike
  source.start(t0, Math.random() * Math.max(0, 1.9 - dur));
  source.stop(t0 + dur + 0.05);
  countSound(source);
}

/** Records a sound of so many seconds. */
async function record(seconds: number, rate: number, play: (out: AudioNode) => void) {
  const recorder = new OfflineAudioContext(1, Math.ceil(seconds * rate), rate);
  play(recorder.destination);
  return recorder.startRendering();
}

/**
 * Returns a function that plays a short sound which many animals make again and again. The sound is synthesised a few
 * times and recorded meanwhile. Once there are as many recordings as `forms`, it plays a random one: that takes one
 * audio node instead of half a dozen.
 */
export function makeRecordedSound(
  seconds: number,
  forms: number,
  play: (out?: AudioNode | null) => void,
): typeof play {
  const recordings: AudioBuffer[] = [];
  let busy = false;
  return (out) => {
    const to = voice(out);
    if (!to) return;
    const { ctx, into } = to;
    if (recordings.length < forms) {
      play(out);
      if (busy) return;
      busy = true; // stays true if the device can't record
      const keep = (take: AudioBuffer) => {
        recordings.push(take);
        busy = false;
      };
      record(seconds, ctx.sampleRate, play).then(keep, () => {});
      return;
    }
    const buffer = recordings[Math.floor(forms * Math.random())] as AudioBuffer;
    const source = new AudioBufferSourceNode(ctx, { buffer });
    source.connect(into);
    source.start();
    countSound(source);
  };
}

/**
 * Returns a random number between a and b. The game's rules have their own generator, so muting the sound changes
 * nothing on the farm.
 */
export const rnd = (a: number, b: number) => a + (b - a) * Math.random();

/** Returns an input for `bus` that pans from left (-1) to right (1), or `bus` itself where that isn't supported. */
export function panTo(pan: number, bus: AudioNode): AudioNode {
  if (!('createStereoPanner' in bus.context)) return bus;
  const node = new StereoPannerNode(bus.context, { pan });
  node.connect(bus);
  return node;
}
