import { clamp } from '../core/maths';
import { effectForActingPlayer } from '../core/player-effects';

/** The audio graph: every sound runs through it to the speakers. */
export const audio = {
  /** null until the player first touches the page or presses a key */
  ctx: null as AudioContext | null,
  masterVolume: null as GainNode | null,
  /** output for effects close to the player: amplifies them, and leads to `sfx`. Distant ones use `sfx` directly. */
  nearbyOutput: null as AudioNode | null,
  /** volume of the sound effects; leads to `masterVolume` */
  sfx: null as GainNode | null,
  /** volume of the ambient sounds ("amb" is also the name of its setting); leads to `masterVolume` */
  amb: null as GainNode | null,
  /** two seconds of white noise */
  noiseBuffer: null as AudioBuffer | null,
  muted: false,
  /** the game is in the background: no new sound starts */
  isInBackground: false,
};

/** Resumes the sound after an interruption, such as a phone call. Does nothing while the game is in the background. */
export function resumeAudio(): void {
  const { ctx, isInBackground } = audio;
  if (ctx && !isInBackground && ctx.state !== 'running') ctx.resume().catch(() => {});
}

/** Compressor settings for sounds close to the player: fast enough for strokes of the hoe in quick succession. */
const NEARBY_COMPRESSOR = { threshold: -46, ratio: 5, knee: 6, attack: 0.001, release: 0.1 };

/** Connects the nodes that all sounds run through, and makes the white noise. Returns them as fields for `audio`. */
export function buildAudioGraph(ctx: BaseAudioContext) {
  const addGain = (output: AudioNode, value: number) => {
    const node = new GainNode(ctx, { gain: value });
    node.connect(output);
    return node;
  };
  // raises quiet sounds over the music, and prevents clipping when many play at once
  const compressor = new DynamicsCompressorNode(ctx, { threshold: -30, ratio: 5 });
  compressor.connect(ctx.destination);
  const masterVolume = addGain(compressor, 0.5);
  const sfx = addGain(masterVolume, 1);
  // This compressor amplifies quiet sounds, such as a coin or a hoe, to the level of a falling tree. It comes before
  // the volume that the player sets; otherwise it would amplify the sounds again when the player turns them down.
  const nearbyOutput = new DynamicsCompressorNode(ctx, NEARBY_COMPRESSOR);
  nearbyOutput.connect(addGain(sfx, 1.5));
  const noiseBuffer = ctx.createBuffer(1, Math.floor(ctx.sampleRate * 2), ctx.sampleRate);
  const samples = noiseBuffer.getChannelData(0);
  for (let i = 0; i < samples.length; i++) samples[i] = Math.random() * 2 - 1;
  return { masterVolume, nearbyOutput, sfx, amb: addGain(masterVolume, 1), noiseBuffer };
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

/** Number of sounds that play or are scheduled. */
let soundCount = 0;
/** Maximum of `soundCount`. */
const MAX_SOUNDS = 100;
/** Maximum duration of a sound in seconds; its delay has the same maximum. */
const MAX_SOUND_SECONDS = 10;
const limitSeconds = (seconds: number) => clamp(seconds, 0, MAX_SOUND_SECONDS);

/** Returns the context and the output for a new sound, or null if the sound is off or too many sounds play already. */
export function soundDestination(requestedOutput: AudioNode | null | undefined) {
  const { muted, isInBackground } = audio;
  const output = requestedOutput ?? audio.nearbyOutput;
  if (!audio.ctx || !output || muted || isInBackground) return null;
  // the limit doesn't apply while a sound is recorded, in a context of its own: nobody hears it yet
  const { context: ctx } = output;
  return ctx !== audio.ctx || soundCount < MAX_SOUNDS ? { ctx, output } : null;
}

const uncountSound = () => void soundCount--;
/** Counts a sound as playing until it ends. Call it only once the end is scheduled, or the sound counts forever. */
export function countAsPlaying(source: AudioScheduledSourceNode): void {
  soundCount++;
  source.onended = uncountSound;
}

/** Sets the volume over time: it begins at `volume` and falls to silence. With `hasAttack`, it quickly rises first. */
function fade(
  gain: AudioParam,
  volume: number,
  startTime: number,
  duration: number,
  hasAttack: boolean,
) {
  if (hasAttack) {
    gain.setValueAtTime(0.0001, startTime);
    gain.exponentialRampToValueAtTime(volume, startTime + 0.01);
  } else gain.setValueAtTime(volume, startTime);
  gain.exponentialRampToValueAtTime(0.0001, startTime + duration);
}

/** Plays a note after `delay` seconds. Frequencies are in Hz; with `endFrequency`, the note glides to it. */
export const tone = effectForActingPlayer(
  'tone',
  (
    frequency: number,
    seconds: number,
    waveform: OscillatorType = 'sine',
    volume?: number,
    endFrequency?: number,
    delay = 0,
    output?: AudioNode | null,
  ): void => {
    const destination = soundDestination(output);
    if (!destination) return;
    const startTime = destination.ctx.currentTime + limitSeconds(delay);
    const duration = limitSeconds(seconds);
    const note = new OscillatorNode(destination.ctx, { type: waveform });
    note.frequency.setValueAtTime(frequency, startTime);
    if (endFrequency)
      note.frequency.exponentialRampToValueAtTime(Math.max(endFrequency, 1), startTime + duration);
    const gain = new GainNode(destination.ctx);
    fade(gain.gain, volume || 0.2, startTime, duration, true);
    note.connect(gain).connect(destination.output);
    note.start(startTime);
    note.stop(startTime + duration + 0.03);
    countAsPlaying(note);
  },
);

/** Plays a burst of filtered noise. Its parameters `output` and `delay` have the opposite order of those of `tone`. */
export const noise = effectForActingPlayer(
  'noise',
  (
    seconds: number,
    volume: number,
    frequency: number,
    resonance?: number,
    endFrequency?: number,
    output?: AudioNode | null,
    delay = 0,
  ): void => {
    const destination = soundDestination(output);
    if (!destination) return;
    const startTime = destination.ctx.currentTime + limitSeconds(delay);
    const duration = limitSeconds(seconds);
    const hiss = new AudioBufferSourceNode(destination.ctx, { buffer: audio.noiseBuffer });
    const bandFilter = new BiquadFilterNode(destination.ctx, {
      type: 'bandpass',
      Q: resonance || 1,
    });
    bandFilter.frequency.setValueAtTime(frequency, startTime);
    if (endFrequency)
      bandFilter.frequency.exponentialRampToValueAtTime(endFrequency, startTime + duration);
    const gain = new GainNode(destination.ctx);
    fade(gain.gain, volume, startTime, duration, false);
    hiss.connect(bandFilter).connect(gain).connect(destination.output);
    hiss.start(startTime, Math.random() * Math.max(0, 1.9 - duration));
    hiss.stop(startTime + duration + 0.03);
    countAsPlaying(hiss);
  },
);
