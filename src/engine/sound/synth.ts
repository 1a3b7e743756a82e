import { audio, countAsPlaying, soundDestination } from './audio';

interface Sound {
  /** frequency in Hz */
  frequency: number;
  /** frequency in Hz that the sound glides to */
  endFrequency?: number;
  /** duration in seconds */
  duration: number;
  /** seconds until the sound begins */
  delay?: number;
  /** maximum volume */
  vol: number;
  /** seconds until the maximum volume is reached */
  attack?: number;
  /** output, if it isn't the usual one for effects */
  output?: AudioNode | null | undefined;
}

export interface Note extends Sound {
  type?: OscillatorType;
  /** share of the duration after which the volume begins to fall */
  hold?: number;
  /** cutoff frequency of the low-pass filter, in Hz */
  lowPass?: number;
  /** cutoff frequency that the filter glides to, in Hz */
  endLowPass?: number;
  /** resonance of the low-pass filter */
  resonance?: number;
  /** frequency of the vibrato, in Hz */
  vibratoRate?: number;
  /** how far the vibrato changes the note's frequency, in Hz */
  vibratoDepth?: number;
}

export interface Hiss extends Sound {
  type?: BiquadFilterType;
  resonance?: number;
}

/** Volume at which sounds begin and end. It isn't 0, because an exponential change can't start or end there. */
const SILENT_VOLUME = 0.0001;

function glide(
  param: AudioParam,
  startValue: number,
  endValue: number | undefined,
  startTime: number,
  duration: number,
) {
  param.setValueAtTime(startValue, startTime);
  if (endValue) param.exponentialRampToValueAtTime(Math.max(1, endValue), startTime + duration);
}

function setVolume(
  gain: AudioParam,
  { vol, duration }: Sound,
  startTime: number,
  attack: number,
  holdTime: number,
) {
  gain.setValueAtTime(SILENT_VOLUME, startTime);
  gain.exponentialRampToValueAtTime(vol, startTime + attack);
  if (holdTime) gain.setValueAtTime(vol, startTime + holdTime);
  gain.exponentialRampToValueAtTime(SILENT_VOLUME, startTime + duration);
}

/** Plays a note. */
export function osc(note: Note): void {
  const destination = soundDestination(note.output);
  if (!destination) return;
  const { ctx, output } = destination;
  const {
    frequency,
    endFrequency,
    duration,
    type = 'sine',
    attack = 0.01,
    hold,
    lowPass,
    endLowPass,
    resonance = 0.8,
    vibratoRate,
    delay = 0,
  } = note;
  const startTime = ctx.currentTime + delay;
  const endTime = startTime + duration + 0.05;
  const source = new OscillatorNode(ctx, { type });
  glide(source.frequency, frequency, endFrequency, startTime, duration);
  let lastNode: AudioNode = source;
  if (lowPass) {
    const filter = new BiquadFilterNode(ctx, { type: 'lowpass', Q: resonance });
    glide(filter.frequency, lowPass, endLowPass, startTime, 0.6 * duration);
    lastNode = source.connect(filter);
  }
  if (vibratoRate) {
    const vibrato = new OscillatorNode(ctx, { frequency: vibratoRate });
    const depth = new GainNode(ctx, { gain: note.vibratoDepth ?? 4 });
    vibrato.connect(depth).connect(source.frequency);
    vibrato.start(startTime);
    vibrato.stop(endTime);
  }
  const gain = new GainNode(ctx, { gain: 0 });
  setVolume(
    gain.gain,
    note,
    startTime,
    attack,
    hold ? Math.max(attack + 0.005, duration * hold) : 0,
  );
  lastNode.connect(gain).connect(output);
  source.start(startTime);
  source.stop(endTime);
  countAsPlaying(source);
}

/** Plays a burst of filtered noise. */
export function nz(hiss: Hiss): void {
  const destination = soundDestination(hiss.output);
  if (!destination) return;
  const { ctx, output } = destination;
  const {
    frequency,
    endFrequency,
    duration,
    type = 'bandpass',
    resonance = 1,
    attack = 0.004,
    delay = 0,
  } = hiss;
  const startTime = ctx.currentTime + delay;
  const source = new AudioBufferSourceNode(ctx, { buffer: audio.noiseBuffer });
  const filter = new BiquadFilterNode(ctx, { type, Q: resonance });
  glide(filter.frequency, frequency, endFrequency, startTime, duration);
  const gain = new GainNode(ctx, { gain: 0 });
  setVolume(gain.gain, hiss, startTime, attack, 0);
  source.connect(filter).connect(gain).connect(output);
  // begins at a random point of the noise, so that two bursts rarely sound alike
  source.start(startTime, Math.random() * Math.max(0, 1.9 - duration));
  source.stop(startTime + duration + 0.05);
  countAsPlaying(source);
}

/** Returns a recording of the sound that `play` plays, with this length in seconds. */
async function recordSound(seconds: number, sampleRate: number, play: (output: AudioNode) => void) {
  const recorder = new OfflineAudioContext(1, Math.ceil(seconds * sampleRate), sampleRate);
  play(recorder.destination);
  return recorder.startRendering();
}

/**
 * Returns a function that plays a short sound which is needed very often, such as an animal's voice. The first calls
 * synthesise the sound and record it. Once there are enough recordings, each call plays a random one: that takes one
 * audio node instead of half a dozen.
 */
export function makeRecordedSound(
  seconds: number,
  recordingCount: number,
  play: (output?: AudioNode | null) => void,
): typeof play {
  const recordings: AudioBuffer[] = [];
  let isRecording = false;
  return (requestedOutput) => {
    const destination = soundDestination(requestedOutput);
    if (!destination) return;
    const { ctx, output } = destination;
    if (recordings.length < recordingCount) {
      play(requestedOutput);
      if (isRecording) return;
      isRecording = true; // stays true if the device can't record
      const addRecording = (recording: AudioBuffer) => {
        recordings.push(recording);
        isRecording = false;
      };
      recordSound(seconds, ctx.sampleRate, play).then(addRecording, () => {});
      return;
    }
    const buffer = recordings[Math.floor(recordingCount * Math.random())] as AudioBuffer;
    const source = new AudioBufferSourceNode(ctx, { buffer });
    source.connect(output);
    source.start();
    countAsPlaying(source);
  };
}

/**
 * Returns a random number between `min` and `max`, for sounds and weather. The game's rules use `randomBetween`, so
 * that their random numbers don't depend on whether the sound is on.
 */
export const rnd = (min: number, max: number) => min + (max - min) * Math.random();

/** Returns a node that pans from left (-1) to right (1) and leads to `output`, or `output` itself if unsupported. */
export function panTo(pan: number, output: AudioNode): AudioNode {
  if (!('createStereoPanner' in output.context)) return output;
  const node = new StereoPannerNode(output.context, { pan });
  node.connect(output);
  return node;
}
