import { SAMPLE_RATE } from './instruments.mjs';
import { createRandom, frequencyOf } from './notes.mjs';

/** Creates a mixer for a piece: it collects sounds in two stereo channels and adds reverb at the end. */
export function createMixer({ bpm, beatsInBar, bars, tailSeconds }) {
  const secondsPerBeat = 60 / bpm;
  const length = Math.ceil((bars * beatsInBar * secondsPerBeat + tailSeconds) * SAMPLE_RATE);
  const [left, right, reverbInput] = [0, 0, 0].map(() => new Float32Array(length));
  const random = createRandom(bars);

  /** Adds a sound at a beat, but a few random milliseconds earlier or later, as when people play. */
  function addSound(sound, atBeat, { volume, pan = 0, reverb = 0.2 }) {
    const delay = (random() - 0.4) * 0.011;
    const firstSample = Math.max(0, Math.round((atBeat * secondsPerBeat + delay) * SAMPLE_RATE));
    const leftVolume = volume * Math.cos(((pan + 1) * Math.PI) / 4);
    const rightVolume = volume * Math.sin(((pan + 1) * Math.PI) / 4);
    const sampleCount = Math.min(sound.length, length - firstSample);
    for (let i = 0; i < sampleCount; i++) {
      left[firstSample + i] += leftVolume * sound[i];
      right[firstSample + i] += rightVolume * sound[i];
      reverbInput[firstSample + i] += volume * reverb * sound[i];
    }
  }

  /**
   * Adds notes, starting at a bar. The first note of each bar, and high notes, are a little louder. `force`: how hard
   * they are struck or blown, from 0 to 1. `holdFactor`: how long they sound, relative to their written length.
   */
  function playNotes(instrument, notes, { bar = 0, force = 0.5, holdFactor = 1, ...mixSettings }) {
    const highestNote = Math.max(...notes.map((note) => note.midi));
    for (const { beat: atBeat, beats, midi, force: relativeForce = 1 } of notes) {
      const accent = atBeat % beatsInBar === 0 ? 0.08 : 0;
      const noteForce =
        force * relativeForce * (0.9 + accent + 0.12 * random() - 0.008 * (highestNote - midi));
      const sound = instrument(frequencyOf(midi), beats * secondsPerBeat * holdFactor, noteForce);
      addSound(sound, bar * beatsInBar + atBeat, {
        ...mixSettings,
        volume: mixSettings.volume * (0.55 + 0.9 * noteForce),
      });
    }
  }

  return { addSound, playNotes, finish: () => mixDown(left, right, reverbInput) };
}

/** Returns the reverb of a wooden room for one channel: eight feedback delays, then four all-pass filters. */
function createReverb(input, extraDelay) {
  const reverb = new Float32Array(input.length);
  for (const size of [1557, 1617, 1491, 1422, 1277, 1356, 1188, 1116]) {
    const delayLine = new Float32Array(size + extraDelay);
    let dampedEcho = 0;
    for (
      let i = 0, delayIndex = 0;
      i < input.length;
      i++, delayIndex = (delayIndex + 1) % delayLine.length
    ) {
      const echo = delayLine[delayIndex];
      dampedEcho = echo * 0.62 + dampedEcho * 0.38;
      delayLine[delayIndex] = input[i] + dampedEcho * 0.83;
      reverb[i] += echo * 0.06;
    }
  }
  for (const size of [556, 441, 341, 225]) {
    const delayLine = new Float32Array(size + extraDelay);
    for (
      let i = 0, delayIndex = 0;
      i < reverb.length;
      i++, delayIndex = (delayIndex + 1) % delayLine.length
    ) {
      const echo = delayLine[delayIndex];
      delayLine[delayIndex] = reverb[i] + echo * 0.5;
      reverb[i] = echo - reverb[i];
    }
  }
  return reverb;
}

/** Mixes each channel with its reverb, removes rumble, and fades the piece in and out. */
function mixDown(left, right, reverbInput) {
  const fadeOutLength = 1.5 * SAMPLE_RATE;
  return [left, right].map((dryChannel, channelIndex) => {
    const wetChannel = createReverb(reverbInput, channelIndex * 23);
    let lowFrequencies = 0;
    return dryChannel.map((drySample, i) => {
      const mixedSample = drySample + wetChannel[i];
      lowFrequencies += 0.005 * (mixedSample - lowFrequencies);
      const fade = Math.min(1, i / 400, (dryChannel.length - 1 - i) / fadeOutLength);
      return (mixedSample - lowFrequencies) * fade;
    });
  });
}
