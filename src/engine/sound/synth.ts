import { audio, counted, voice } from './audio';

interface Sound {
  /** Hz, and the Hz to glide to by the end */
  f: number;
  f2?: number;
  /** seconds, and seconds to wait before */
  dur: number;
  delay?: number;
  /** loudest moment, and the seconds until it comes */
  vol: number;
  att?: number;
  /** where it sounds instead of among the effects */
  out?: AudioNode | null | undefined;
}

export interface Note extends Sound {
  type?: OscillatorType;
  /** share of `dur` in which it stays loud */
  hold?: number;
  /** only what is lower than this passes, Hz; it glides to `lp2`, and `q` makes its edge ring */
  lp?: number;
  lp2?: number;
  q?: number;
  /** trembles so many times a second, by so many Hz */
  vib?: number;
  vibAmt?: number;
}

export interface Hiss extends Sound {
  type?: BiquadFilterType;
  q?: number;
}

/** Gains glide by factors, so they begin and end just above nothing. */
const SILENT = 0.0001;

function glide(param: AudioParam, from: number, to: number | undefined, t0: number, dur: number) {
  param.setValueAtTime(from, t0);
  if (to) param.exponentialRampToValueAtTime(Math.max(1, to), t0 + dur);
}

function swell(gain: AudioParam, { vol, dur }: Sound, t0: number, att: number, held: number) {
  gain.setValueAtTime(SILENT, t0);
  gain.exponentialRampToValueAtTime(vol, t0 + att);
  if (held) gain.setValueAtTime(vol, t0 + held);
  gain.exponentialRampToValueAtTime(SILENT, t0 + dur);
}

/** Plays one note. */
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
    const tremble = new OscillatorNode(ctx, { frequency: vib });
    const depth = new GainNode(ctx, { gain: note.vibAmt ?? 4 });
    tremble.connect(depth).connect(source.frequency);
    tremble.start(t0);
    tremble.stop(end);
  }
  const gain = new GainNode(ctx, { gain: 0 });
  swell(gain.gain, note, t0, att, hold ? Math.max(att + 0.005, dur * hold) : 0);
  last.connect(gain).connect(into);
  source.start(t0);
  source.stop(end);
  counted(source);
}

/** Plays one burst of filtered noise. */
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
  swell(gain.gain, hiss, t0, att, 0);
  source.connect(filter).connect(gain).connect(into);
  // never from the same place: two bursts rarely sound alike
  source.start(t0, Math.random() * Math.max(0, 1.9 - dur));
  source.stop(t0 + dur + 0.05);
  counted(source);
}

/** Plays a sound onto a recording of so many seconds. */
async function record(seconds: number, rate: number, play: (out: AudioNode) => void) {
  const tape = new OfflineAudioContext(1, Math.ceil(seconds * rate), rate);
  play(tape.destination);
  return tape.startRendering();
}

/**
 * A short sound that a whole crowd makes, again and again. After its first times it comes from a
 * recording: one node instead of half a dozen. So many forms of it are heard in turn.
 */
export function recorded(
  seconds: number,
  forms: number,
  play: (out?: AudioNode | null) => void,
): typeof play {
  const takes: AudioBuffer[] = [];
  let busy = false;
  return (out) => {
    const to = voice(out);
    if (!to) return;
    const { ctx, into } = to;
    if (takes.length < forms) {
      play(out);
      if (busy) return;
      busy = true; // for good, where a device can't record
      const keep = (take: AudioBuffer) => {
        takes.push(take);
        busy = false;
      };
      record(seconds, ctx.sampleRate, play).then(keep, () => {});
      return;
    }
    const buffer = takes[Math.floor(forms * Math.random())] as AudioBuffer;
    const source = new AudioBufferSourceNode(ctx, { buffer });
    source.connect(into);
    source.start();
    counted(source);
  };
}

/** Chance of sounds; the rules' own stays untouched, so that muting changes nothing on the farm. */
export const rnd = (a: number, b: number) => a + (b - a) * Math.random();

/** A way into `bus` from the left, -1, to the right, 1; from the middle where devices can't do that. */
export function panTo(pan: number, bus: AudioNode): AudioNode {
  if (!('createStereoPanner' in bus.context)) return bus;
  const node = new StereoPannerNode(bus.context, { pan });
  node.connect(bus);
  return node;
}
